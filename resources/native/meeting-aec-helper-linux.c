// libs: -lspeexdsp -lm
// Takes what the loudspeakers play out of what the microphone hears.
//   --sample-rate 24000
// It reads frames of a byte (1 loudspeakers, 2 microphone), a length in four bytes and 16-bit PCM, and writes as much
// sound as came from the microphone, in frames without the first byte. It ends with its input.
#include <signal.h>
#include <speex/speex_echo.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/prctl.h>

#define STEP 480       // samples, 20 ms
#define TAIL_MS 400    // AHEAD_MS, then an echo that comes here up to 280 ms after its sound, then the room
#define AHEAD_MS 60    // an echo can only be found once its sound is known, so that the loudspeakers' goes ahead
#define PATIENCE_MS 250 // the loudspeakers' sound may come this late
#define QUIET 100      // loudness of a step in which nobody speaks
#define MOST_BYTES (1 << 24)

struct queue {
	int16_t *samples;
	size_t start, count, size;
};
static const int16_t silence[STEP];

static void push(struct queue *queue, const int16_t *samples, size_t count)
{
	if (queue->start + queue->count + count > queue->size) {
		memmove(queue->samples, queue->samples + queue->start, queue->count * sizeof *samples);
		queue->start = 0;
	}
	if (queue->count + count > queue->size) {
		queue->size = (queue->count + count) * 2;
		queue->samples = realloc(queue->samples, queue->size * sizeof *samples);
		if (!queue->samples)
			exit(1);
	}
	memcpy(queue->samples + queue->start + queue->count, samples, count * sizeof *samples);
	queue->count += count;
}
static void drop(struct queue *queue, size_t count)
{
	if (count > queue->count)
		count = queue->count;
	queue->start += count;
	queue->count -= count;
}
static const int16_t *first(const struct queue *queue)
{
	return queue->samples + queue->start;
}

static void put(const int16_t *samples, size_t count)
{
	uint32_t bytes = (uint32_t)(count * sizeof *samples);
	uint8_t head[4] = {(uint8_t)bytes, (uint8_t)(bytes >> 8), (uint8_t)(bytes >> 16), (uint8_t)(bytes >> 24)};
	if (!count)
		return;
	fwrite(head, 1, sizeof head, stdout);
	fwrite(samples, sizeof *samples, count, stdout);
	if (fflush(stdout))
		exit(0); // nobody reads it any more
}

static SpeexEchoState *echo;
static struct queue microphone, speakers;
static size_t too_late; // samples of the loudspeakers whose moment is over

static double energy(const int16_t *samples)
{
	double sum = 0;
	for (int at = 0; at < STEP; at++)
		sum += (double)samples[at] * samples[at];
	return sum;
}

// With headphones there is none, and cleaning would only harm the user's voice.
static int has_echo(const int16_t *played, const int16_t *heard, const int16_t *cleaned)
{
	static int proof; // grows with each step that was mostly echo, and goes within 20 s of others
	double before = energy(heard), quiet = (double)STEP * QUIET * QUIET;
	if (before > quiet && energy(played) > quiet) {
		if (energy(cleaned) < before / 4)
			proof = proof < 990 ? proof + 10 : 1000;
		else if (proof > 0)
			proof--;
	}
	return proof >= 50;
}

static void clean(const int16_t *played)
{
	int16_t cleaned[STEP];
	const int16_t *heard = first(&microphone);
	speex_echo_cancellation(echo, heard, played, cleaned);
	put(has_echo(played, heard, cleaned) ? cleaned : heard, STEP);
	drop(&microphone, STEP);
}

static void advance(size_t rate, int is_end)
{
	while (microphone.count >= STEP) {
		if (speakers.count >= STEP) {
			clean(first(&speakers));
			drop(&speakers, STEP);
			continue;
		}
		if (!is_end && microphone.count < rate * PATIENCE_MS / 1000)
			return;
		clean(silence);
		too_late = too_late < rate ? too_late + STEP : 0; // after a second it was a pause
	}
}

int main(int count, char **arguments)
{
	int rate = count > 2 && !strcmp(arguments[1], "--sample-rate") ? atoi(arguments[2]) : 24000;
	int has_heard = 0;
	uint8_t head[5];
	static int16_t *samples;
	prctl(PR_SET_PDEATHSIG, SIGKILL);
	signal(SIGPIPE, SIG_IGN);
	echo = speex_echo_state_init(STEP, rate * TAIL_MS / 1000);
	speex_echo_ctl(echo, SPEEX_ECHO_SET_SAMPLING_RATE, &rate);
	fputs("{\"type\":\"start\"}\n", stderr);
	while (fread(head, 1, sizeof head, stdin) == sizeof head) {
		size_t bytes = head[1] | (size_t)head[2] << 8 | (size_t)head[3] << 16 | (size_t)head[4] << 24;
		if (bytes > MOST_BYTES) {
			fputs("{\"type\":\"error\",\"message\":\"A frame is too long\"}\n", stderr);
			return 1;
		}
		samples = realloc(samples, bytes + 1);
		if (!samples || fread(samples, 1, bytes, stdin) != bytes)
			break;
		size_t length = bytes / sizeof *samples;
		if (head[0] == 2) {
			if (!has_heard) { // both begin now
				drop(&speakers, speakers.count);
				too_late = (size_t)rate * AHEAD_MS / 1000;
				has_heard = 1;
			}
			push(&microphone, samples, length);
		} else if (head[0] == 1) {
			size_t late = too_late < length ? too_late : length;
			too_late -= late;
			push(&speakers, samples + late, length - late);
		}
		advance((size_t)rate, 0);
	}
	advance((size_t)rate, 1);
	put(first(&microphone), microphone.count);
	return 0;
}
