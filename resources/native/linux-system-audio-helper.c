// libs: -lpulse
// Records what the computer plays, from PulseAudio or from PipeWire, which speaks the same protocol.
//   probe                        prints whether such a sound server is there
//   grant                        prints a token that says that the user has agreed; the server itself asks nobody
//   watch                        prints a line whenever a program goes on recording another source since its own is gone
//   start [--restore-token T]    prints 16-bit PCM, mono, 24,000 samples a second, until it is ended or nobody reads it
// Each place in this sound is the time since the start line: an output that plays nothing may also send nothing, and
// what is missing is filled with silence. It is the sound of the default output, whichever that is by then, and of all
// others that programs play to: in a call that is often a headset which is nobody's default. Only a screen reader's voice
// is left out: it reads private things aloud, and nobody in the call says them.
#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <pulse/pulseaudio.h>
#include <pulse/rtclock.h>
#include <signal.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/prctl.h>
#include <unistd.h>

#define TURN_USEC 100000
#define SOUND_LAG_USEC 60000 // sound is at most this late when it arrives
#define PAUSE_USEC 200000    // shorter gaps would only tear sound apart
#define SETTLE_USEC 250000   // a server that was busy catches up in this time: only then it shows what is really missing
#define FRAGMENT_BYTES 1920     // 40 ms
#define FAINT 100               // of 32767: silence, and what is left of it after a conversion

static const pa_sample_spec format = {PA_SAMPLE_S16LE, 24000, 1};
static pa_mainloop_api *loop;
static pa_context *server;

typedef struct output {
	struct output *next;
	char monitor[512];
	uint32_t program; // heard by itself, or PA_INVALID_INDEX for all that the output plays
	int is_voice;     // that program is a screen reader's: it is only watched
	pa_stream *stream;
	int is_pause;           // nothing sounds: the next sound has its exact place
	pa_usec_t missed_since; // 0 when nothing is missing
	uint64_t heard;         // bytes since the start line, silence included
} output;
static output *outputs;
static output nothing = {.is_pause = 1}; // keeps time while there is no output
static int is_probe, is_watch, is_asking;
static int has_default; // the default output is recorded
static int has_voice;   // a screen reader has spoken, so that every other program is heard by itself from now on
static pa_usec_t begun; // 0 before the start line
static uint64_t written;
static int16_t *mix; // what some have sent already, and others that sound have not
static size_t mix_size;

static void end(int status)
{
	loop->quit(loop, status);
}

static void fail(const char *code)
{
	const char *message = pa_strerror(pa_context_errno(server));
	if (is_probe)
		printf("{\"ok\":false,\"error\":\"%s\"}\n", message);
	else
		fprintf(stderr, "{\"type\":\"error\",\"code\":\"%s\",\"message\":\"%s\"}\n", code, message);
	end(is_probe ? 0 : 1);
}

// Whoever reads may be busy for a while. What waits here keeps its place; the server would leave some of it out.
static void write_mix(uint64_t until)
{
	size_t bytes = until > written ? until - written : 0, at = 0;
	while (at < bytes) {
		size_t piece = bytes - at < PIPE_BUF ? bytes - at : PIPE_BUF; // goes as a whole, or not at all
		ssize_t done = write(STDOUT_FILENO, (char *)mix + at, piece);
		if (done < 0 && errno == EINTR)
			continue;
		if (done < 0 && errno == EAGAIN)
			break;
		if (done < 0)
			return end(0);
		at += (size_t)done;
	}
	if (at == 0)
		return;
	memmove(mix, (char *)mix + at, mix_size - at);
	memset((char *)mix + mix_size - at, 0, at);
	written += at;
}

// As far as all have come that sound; who pauses holds up nobody.
static void write_ready(void)
{
	uint64_t furthest = nothing.heard, ready = UINT64_MAX;
	for (output *from = outputs; from; from = from->next) {
		if (from->heard > furthest)
			furthest = from->heard;
		if (!from->is_pause && from->heard < ready)
			ready = from->heard;
	}
	write_mix(ready < furthest ? ready : furthest);
}

// Others go on in its pause.
static void catch_up(output *from)
{
	if (from->heard < written)
		from->heard = written;
}

// Without sound it is silence.
static void put(output *from, const int16_t *sound, size_t bytes)
{
	catch_up(from);
	size_t start = from->heard - written, size = start + bytes;
	if (size > mix_size) {
		mix = realloc(mix, size);
		if (!mix)
			return end(1);
		memset((char *)mix + mix_size, 0, size - mix_size);
		mix_size = size;
	}
	for (size_t at = 0; sound && at < bytes / 2; at++) {
		int sum = mix[start / 2 + at] + sound[at];
		mix[start / 2 + at] = sum > INT16_MAX ? INT16_MAX : sum < INT16_MIN ? INT16_MIN : sum;
	}
	from->heard += bytes;
	write_ready();
}

static size_t waiting(output *from)
{
	pa_stream *stream = from->stream;
	size_t bytes = stream && pa_stream_get_state(stream) == PA_STREAM_READY ? pa_stream_readable_size(stream) : 0;
	return bytes == (size_t)-1 ? 0 : bytes;
}

// Bytes that the clock misses. What waits to be read is as old as it is long.
static size_t missing(output *from)
{
	size_t bytes = waiting(from);
	pa_usec_t now = pa_rtclock_now();
	pa_usec_t lag = bytes && from->is_pause ? SOUND_LAG_USEC : PAUSE_USEC;
	lag += pa_bytes_to_usec(bytes, &format);
	uint64_t due = begun && now > begun + lag ? pa_usec_to_bytes(now - begun - lag, &format) : 0;
	catch_up(from);
	return due > from->heard ? due - from->heard : 0;
}

static void look_for_programs(void);

static int has_sound(const int16_t *sound, size_t bytes)
{
	for (size_t at = 0; at < bytes / 2; at++)
		if (sound[at] > FAINT || sound[at] < -FAINT)
			return 1;
	return 0;
}

static void forward(output *from)
{
	const void *sound;
	size_t bytes;
	while (waiting(from) > 0 && pa_stream_peek(from->stream, &sound, &bytes) >= 0 && bytes > 0) {
		from->is_pause = 0;
		// Its program is there all day, with or without a screen reader, and plays silence
		if (from->is_voice && !has_voice && sound && has_sound(sound, bytes)) {
			has_voice = 1;
			look_for_programs();
		}
		int is_left_out = from->is_voice || (has_voice && from->program == PA_INVALID_INDEX);
		put(from, is_left_out ? NULL : sound, bytes);
		pa_stream_drop(from->stream);
	}
	from->missed_since = 0;
}

static void fill(output *from)
{
	size_t bytes = missing(from);
	pa_usec_t now = pa_rtclock_now();
	if (bytes && !from->missed_since)
		from->missed_since = now;
	if (bytes && !from->is_pause && now < from->missed_since + SETTLE_USEC)
		return;
	if (bytes) {
		from->is_pause = 1;
		put(from, NULL, bytes);
	}
	forward(from);
}

static void begin(void)
{
	if (begun)
		return;
	begun = pa_rtclock_now();
	fcntl(STDOUT_FILENO, F_SETFL, O_NONBLOCK);
	fputs("{\"type\":\"start\"}\n", stderr);
	look_for_programs();
}

static void on_server(pa_context *context, const pa_server_info *info, void *data);

// The answer comes behind all sound that was sent before it. So what is still missing then was never sent, however late
// this program got its turn.
static void ask(void)
{
	if (is_asking)
		return;
	pa_operation *asked = pa_context_get_server_info(server, on_server, NULL);
	if (!asked)
		return;
	is_asking = 1;
	pa_operation_unref(asked);
}

static void on_sound(pa_stream *stream, size_t bytes, void *from)
{
	if (missing(from) > 0)
		ask();
	else
		forward(from);
}

static void lose(output *lost)
{
	output **place = &outputs;
	while (*place != lost)
		place = &(*place)->next;
	*place = lost->next;
	pa_stream_unref(lost->stream);
	free(lost);
	has_default = 0; // it may have been that one: the next turn asks
	write_ready();
}

static void on_stream(pa_stream *stream, void *from)
{
	pa_stream_state_t state = pa_stream_get_state(stream);
	if (state == PA_STREAM_READY)
		begin();
	if (state != PA_STREAM_FAILED)
		return;
	if (!begun)
		return fail("capture_failed");
	lose(from);
}

static output *find(const char *monitor, uint32_t program)
{
	output *known = outputs;
	while (known && (program != known->program || strcmp(monitor, known->monitor)))
		known = known->next;
	return known;
}

static void record(const char *monitor, uint32_t program, int is_voice)
{
	if (find(monitor, program))
		return;
	output *added = calloc(1, sizeof *added);
	if (!added)
		return end(1);
	snprintf(added->monitor, sizeof added->monitor, "%s", monitor);
	added->program = program;
	added->is_voice = is_voice;
	added->is_pause = 1;
	added->heard = written;
	added->next = outputs;
	outputs = added;
	pa_buffer_attr sizes = {-1, -1, -1, -1, FRAGMENT_BYTES};
	added->stream = pa_stream_new(server, "System audio", &format, NULL);
	pa_stream_set_state_callback(added->stream, on_stream, added);
	pa_stream_set_read_callback(added->stream, on_sound, added);
	if (program != PA_INVALID_INDEX)
		pa_stream_set_monitor_stream(added->stream, program);
	// Moved by the server, it could end at a microphone.
	pa_stream_connect_record(added->stream, *monitor ? monitor : NULL, &sizes, PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE);
}

// What goes through a filter is heard where that leads to. A program that is heard by itself is heard before it, but not
// where nobody else hears it, as what becomes the sound of a microphone.
static void on_output(pa_context *context, const pa_sink_info *info, int is_end, void *program)
{
	if (!info)
		return;
	const char *kind = pa_proplist_gets(info->proplist, PA_PROP_DEVICE_CLASS);
	int is_filter = pa_proplist_contains(info->proplist, "node.link-group") || (kind && !strcmp(kind, "filter"));
	if (info->flags & PA_SINK_HARDWARE || (kind && !strcmp(kind, "sound")))
		record(info->monitor_source_name, PA_INVALID_INDEX, 0);
	if (has_voice && (is_filter || find(info->monitor_source_name, PA_INVALID_INDEX)))
		record("", (uintptr_t)program, 0);
}

static int is_voice(const pa_sink_input_info *info)
{
	const char *name = pa_proplist_gets(info->proplist, PA_PROP_APPLICATION_NAME);
	return name && !strncmp(name, "speech-dispatcher", strlen("speech-dispatcher"));
}

// And what a filter passes on, where it comes from.
static void on_program(pa_context *context, const pa_sink_input_info *info, int is_end, void *data)
{
	if (!info || info->client == PA_INVALID_INDEX || pa_proplist_contains(info->proplist, "node.link-group"))
		return;
	if (is_voice(info))
		return record("", info->index, 1);
	void *program = (void *)(uintptr_t)info->index;
	pa_operation *asked = pa_context_get_sink_info_by_index(context, info->sink, on_output, program);
	if (asked)
		pa_operation_unref(asked);
}

static void look_for_programs(void)
{
	pa_operation *asked = pa_context_get_sink_input_info_list(server, on_program, NULL);
	if (asked)
		pa_operation_unref(asked);
}

static void on_server(pa_context *context, const pa_server_info *info, void *data)
{
	is_asking = 0;
	if (!info)
		return fail("no_server");
	if (is_probe) {
		puts("{\"ok\":true,\"supportsPersistMode\":true,\"supportsRestoreToken\":true,\"supportsSystemAudio\":true,"
		     "\"supportsNativeCapture\":true}");
		return end(0);
	}
	for (output *from = outputs; from; from = from->next)
		fill(from);
	if (!outputs)
		fill(&nothing);
	has_default = info->default_sink_name != NULL;
	if (!has_default)
		return begin(); // nothing can be heard until there is an output
	char monitor[sizeof outputs->monitor];
	snprintf(monitor, sizeof monitor, "%s.monitor", info->default_sink_name);
	record(monitor, PA_INVALID_INDEX, 0);
}

static void on_change(pa_context *context, pa_subscription_event_type_t type, uint32_t index, void *data)
{
	ask();
	if (begun)
		look_for_programs();
}

typedef struct recorder {
	struct recorder *next;
	uint32_t index, source;
} recorder;
static recorder *recorders;

static void on_old_source(pa_context *context, const pa_source_info *info, int is_end, void *data)
{
	if (is_end >= 0)
		return; // somebody has chosen another one
	puts("moved");
	fflush(stdout);
}

static void on_recorder(pa_context *context, const pa_source_output_info *info, int is_end, void *data)
{
	if (!info || info->source == PA_INVALID_INDEX) // on its way
		return;
	recorder *known = recorders;
	while (known && known->index != info->index)
		known = known->next;
	if (!known) {
		known = calloc(1, sizeof *known);
		if (!known)
			return end(1);
		*known = (recorder){recorders, info->index, info->source};
		recorders = known;
	}
	if (known->source != info->source)
		pa_operation_unref(pa_context_get_source_info_by_index(context, known->source, on_old_source, NULL));
	known->source = info->source;
}

static void on_recorder_change(pa_context *context, pa_subscription_event_type_t type, uint32_t index, void *data)
{
	if ((type & PA_SUBSCRIPTION_EVENT_TYPE_MASK) != PA_SUBSCRIPTION_EVENT_REMOVE) {
		pa_operation_unref(pa_context_get_source_output_info(context, index, on_recorder, NULL));
		return;
	}
	for (recorder **place = &recorders; *place; place = &(*place)->next) {
		recorder *gone = *place;
		if (gone->index != index)
			continue;
		*place = gone->next;
		free(gone);
		return;
	}
}

static void watch(pa_context *context)
{
	pa_context_set_subscribe_callback(context, on_recorder_change, NULL);
	pa_operation_unref(pa_context_subscribe(context, PA_SUBSCRIPTION_MASK_SOURCE_OUTPUT, NULL, NULL));
	pa_operation_unref(pa_context_get_source_output_info_list(context, on_recorder, NULL));
}

static void on_turn(pa_mainloop_api *api, pa_time_event *event, const struct timeval *time, void *data)
{
	int is_missing = !has_default;
	for (output *from = outputs; from; from = from->next)
		is_missing |= missing(from) > 0;
	if (begun && is_missing)
		ask();
	write_ready();
	pa_context_rttime_restart(server, event, pa_rtclock_now() + TURN_USEC);
}

static void on_context(pa_context *context, void *data)
{
	pa_context_state_t state = pa_context_get_state(context);
	if (state == PA_CONTEXT_FAILED || state == PA_CONTEXT_TERMINATED)
		return fail("no_server");
	if (state != PA_CONTEXT_READY)
		return;
	if (is_watch)
		return watch(context);
	pa_context_set_subscribe_callback(context, on_change, NULL);
	pa_operation_unref(pa_context_subscribe(context, PA_SUBSCRIPTION_MASK_SERVER | PA_SUBSCRIPTION_MASK_SINK_INPUT, NULL, NULL));
	pa_context_rttime_new(context, pa_rtclock_now() + TURN_USEC, on_turn, NULL);
	ask();
}

static void on_signal(pa_mainloop_api *api, pa_signal_event *event, int number, void *data)
{
	fcntl(STDOUT_FILENO, F_SETFL, 0); // the rest is waited for
	for (output *from = outputs; from; from = from->next)
		forward(from);
	for (output *from = outputs; from; from = from->next)
		write_mix(from->heard);
	end(0);
}

int main(int count, char **arguments)
{
	const char *command = count > 1 ? arguments[1] : "";
	if (!strcmp(command, "grant"))
		return puts("{\"granted\":true,\"restoreToken\":\"agreed\"}") < 0;
	is_probe = !strcmp(command, "probe");
	is_watch = !strcmp(command, "watch");
	if (!is_probe && !is_watch && strcmp(command, "start")) {
		fputs("usage: probe | grant | watch | start [--restore-token TOKEN]\n", stderr);
		return 2;
	}
	prctl(PR_SET_PDEATHSIG, SIGTERM);
	signal(SIGPIPE, SIG_IGN);
	pa_mainloop *main_loop = pa_mainloop_new();
	loop = pa_mainloop_get_api(main_loop);
	pa_signal_init(loop);
	pa_signal_new(SIGTERM, on_signal, NULL);
	server = pa_context_new(loop, "Corvalen");
	pa_context_set_state_callback(server, on_context, NULL);
	if (pa_context_connect(server, NULL, is_watch ? PA_CONTEXT_NOAUTOSPAWN : PA_CONTEXT_NOFLAGS, NULL) < 0 && pa_context_get_state(server) != PA_CONTEXT_FAILED)
		fail("no_server");
	int status = 0;
	pa_mainloop_run(main_loop, &status);
	return status;
}
