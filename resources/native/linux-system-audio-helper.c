// libs: -lpulse
// Records what the computer plays, from PulseAudio or from PipeWire, which speaks the same protocol.
//   probe                        prints whether such a sound server is there
//   grant                        prints a token that says that the user has agreed; the server itself asks nobody
//   start [--restore-token T]    prints 16-bit PCM, mono, 24,000 samples a second, until it is ended or nobody reads it
// Each place in this sound is the time since the start line: an output that plays nothing may also send nothing, and
// what is missing is filled with silence. Another default output is followed, and one that was unplugged replaced.
#include <errno.h>
#include <pulse/pulseaudio.h>
#include <pulse/rtclock.h>
#include <signal.h>
#include <stdint.h>
#include <stdio.h>
#include <string.h>
#include <sys/prctl.h>
#include <unistd.h>

#define TURN_USEC 100000
#define SOUND_LAG_USEC 60000 // sound is at most this late when it arrives
#define PAUSE_USEC 200000    // shorter gaps would only tear sound apart
#define SETTLE_USEC 250000   // a server that was busy catches up in this time: only then it shows what is really missing
#define FRAGMENT_BYTES 1920     // 40 ms

static const pa_sample_spec format = {PA_SAMPLE_S16LE, 24000, 1};
static pa_mainloop_api *loop;
static pa_context *server;
static pa_stream *stream;
static char output[512]; // the one that the stream belongs to
static int is_probe, is_asking;
static pa_usec_t begun; // 0 before the start line
static int is_pause = 1; // nothing sounds: the next sound has its exact place
static pa_usec_t missed_since; // 0 when nothing is missing
static uint64_t written;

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

// Without sound it writes silence.
static void put(const char *sound, size_t bytes)
{
	static const char silence[4800];
	written += bytes;
	while (bytes > 0) {
		size_t size = sound || bytes < sizeof silence ? bytes : sizeof silence;
		ssize_t done = write(STDOUT_FILENO, sound ? sound : silence, size);
		if (done < 0 && errno == EINTR)
			continue;
		if (done < 0)
			return end(0);
		bytes -= (size_t)done;
		if (sound)
			sound += done;
	}
}

static size_t waiting(void)
{
	size_t bytes = stream && pa_stream_get_state(stream) == PA_STREAM_READY ? pa_stream_readable_size(stream) : 0;
	return bytes == (size_t)-1 ? 0 : bytes;
}

// Bytes that the clock misses. What waits to be read is as old as it is long.
static size_t missing(void)
{
	size_t bytes = waiting();
	pa_usec_t now = pa_rtclock_now();
	pa_usec_t lag = bytes && is_pause ? SOUND_LAG_USEC : PAUSE_USEC;
	lag += pa_bytes_to_usec(bytes, &format);
	uint64_t due = begun && now > begun + lag ? pa_usec_to_bytes(now - begun - lag, &format) : 0;
	return due > written ? due - written : 0;
}

static void forward(void)
{
	const void *sound;
	size_t bytes;
	while (waiting() > 0 && pa_stream_peek(stream, &sound, &bytes) >= 0 && bytes > 0) {
		put(sound, bytes);
		pa_stream_drop(stream);
		is_pause = 0;
	}
	missed_since = 0;
}

static void fill(void)
{
	size_t bytes = missing();
	pa_usec_t now = pa_rtclock_now();
	if (bytes && !missed_since)
		missed_since = now;
	if (bytes && !is_pause && now < missed_since + SETTLE_USEC)
		return;
	if (bytes) {
		put(NULL, bytes);
		is_pause = 1;
	}
	forward();
}

static void begin(void)
{
	if (begun)
		return;
	begun = pa_rtclock_now();
	fputs("{\"type\":\"start\"}\n", stderr);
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

static void on_sound(pa_stream *from, size_t bytes, void *data)
{
	if (missing() > 0)
		ask();
	else
		forward();
}

static void close_stream(void)
{
	if (!stream)
		return;
	pa_stream_set_state_callback(stream, NULL, NULL);
	pa_stream_set_read_callback(stream, NULL, NULL);
	pa_stream_disconnect(stream);
	pa_stream_unref(stream);
	stream = NULL;
}

static void on_stream(pa_stream *from, void *data)
{
	pa_stream_state_t state = pa_stream_get_state(from);
	if (state == PA_STREAM_READY)
		begin();
	if (state != PA_STREAM_FAILED)
		return;
	if (!begun)
		return fail("capture_failed");
	output[0] = 0; // unplugged: the next turn asks for another one
}

static void record(const char *name)
{
	if (!strcmp(name, output))
		return;
	forward();
	close_stream();
	snprintf(output, sizeof output, "%s", name);
	char monitor[sizeof output + sizeof ".monitor"];
	snprintf(monitor, sizeof monitor, "%s.monitor", name);
	pa_buffer_attr sizes = {-1, -1, -1, -1, FRAGMENT_BYTES};
	stream = pa_stream_new(server, "System audio", &format, NULL);
	pa_stream_set_state_callback(stream, on_stream, NULL);
	pa_stream_set_read_callback(stream, on_sound, NULL);
	// Moved by the server, it could end at a microphone.
	pa_stream_connect_record(stream, monitor, &sizes, PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE);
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
	fill();
	if (info->default_sink_name)
		record(info->default_sink_name);
	else
		begin(); // nothing can be heard until there is an output
}

static void on_change(pa_context *context, pa_subscription_event_type_t type, uint32_t index, void *data)
{
	ask();
}

static void on_turn(pa_mainloop_api *api, pa_time_event *event, const struct timeval *time, void *data)
{
	if (begun && (!output[0] || missing() > 0))
		ask();
	pa_context_rttime_restart(server, event, pa_rtclock_now() + TURN_USEC);
}

static void on_context(pa_context *context, void *data)
{
	pa_context_state_t state = pa_context_get_state(context);
	if (state == PA_CONTEXT_FAILED || state == PA_CONTEXT_TERMINATED)
		return fail("no_server");
	if (state != PA_CONTEXT_READY)
		return;
	pa_context_set_subscribe_callback(context, on_change, NULL);
	pa_operation_unref(pa_context_subscribe(context, PA_SUBSCRIPTION_MASK_SERVER, NULL, NULL));
	pa_context_rttime_new(context, pa_rtclock_now() + TURN_USEC, on_turn, NULL);
	ask();
}

static void on_signal(pa_mainloop_api *api, pa_signal_event *event, int number, void *data)
{
	forward();
	end(0);
}

int main(int count, char **arguments)
{
	const char *command = count > 1 ? arguments[1] : "";
	if (!strcmp(command, "grant"))
		return puts("{\"granted\":true,\"restoreToken\":\"agreed\"}") < 0;
	is_probe = !strcmp(command, "probe");
	if (!is_probe && strcmp(command, "start")) {
		fputs("usage: probe | grant | start [--restore-token TOKEN]\n", stderr);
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
	if (pa_context_connect(server, NULL, PA_CONTEXT_NOFLAGS, NULL) < 0 && pa_context_get_state(server) != PA_CONTEXT_FAILED)
		fail("no_server");
	int status = 0;
	pa_mainloop_run(main_loop, &status);
	return status;
}
