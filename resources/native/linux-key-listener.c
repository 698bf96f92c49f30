// libs:
// Watches the keyboards for one hotkey, named as the application writes it: "F8", "Control+Super", "RightControl".
// Prints READY, then KEY_DOWN and KEY_UP once for each press, and KEY_HELD every ten seconds while it lasts.
// It reads no other keys out, and ends with the application.
#include <ctype.h>
#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <linux/input.h>
#include <poll.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#define MAX_DEVICES 64
#define HELD_MS 10000
#define BYTES (KEY_MAX / 8 + 1)

struct name {
	const char *name;
	int code;
};
struct device {
	int file;
	char name[32];
	unsigned char keys[BYTES]; // those that are down
};

// Left and right key of each modifier, and what the hotkey asks of them.
enum need { UP, EITHER, RIGHT };
static const int modifiers[4][2] = {{KEY_LEFTCTRL, KEY_RIGHTCTRL},
                                    {KEY_LEFTALT, KEY_RIGHTALT},
                                    {KEY_LEFTSHIFT, KEY_RIGHTSHIFT},
                                    {KEY_LEFTMETA, KEY_RIGHTMETA}};
static const struct name modifier_names[] = {
	{"control", 0}, {"ctrl", 0},  {"commandorcontrol", 0}, {"cmdorctrl", 0}, {"alt", 1}, {"option", 1}, {"shift", 2},
	{"super", 3},   {"meta", 3}, {"win", 3},              {"command", 3},   {"cmd", 3}, {NULL, 0}};
static enum need needs[4];
static int hotkey; // 0 for modifiers alone

// Keys go by their place on the keyboard, as they were recorded. A line end stands for a key in between.
static const char places[] = "qwertyuiop[]\n\nasdfghjkl;'`\n\\zxcvbnm,./";
static const struct name key_names[] = {
	{"space", KEY_SPACE},        {"esc", KEY_ESC},
	{"escape", KEY_ESC},         {"tab", KEY_TAB},
	{"enter", KEY_ENTER},        {"return", KEY_ENTER},
	{"backspace", KEY_BACKSPACE}, {"up", KEY_UP},
	{"down", KEY_DOWN},          {"left", KEY_LEFT},
	{"right", KEY_RIGHT},        {"arrowup", KEY_UP},
	{"arrowdown", KEY_DOWN},     {"arrowleft", KEY_LEFT},
	{"arrowright", KEY_RIGHT},   {"insert", KEY_INSERT},
	{"delete", KEY_DELETE},      {"home", KEY_HOME},
	{"end", KEY_END},            {"pageup", KEY_PAGEUP},
	{"pagedown", KEY_PAGEDOWN},  {"pause", KEY_PAUSE},
	{"scrolllock", KEY_SCROLLLOCK}, {"printscreen", KEY_SYSRQ},
	{"print", KEY_SYSRQ},        {"numlock", KEY_NUMLOCK},
	{"backquote", KEY_GRAVE},    {"grave", KEY_GRAVE},
	{"-", KEY_MINUS},            {"=", KEY_EQUAL},
	{"num0", KEY_KP0},           {"num1", KEY_KP1},
	{"num2", KEY_KP2},           {"num3", KEY_KP3},
	{"num4", KEY_KP4},           {"num5", KEY_KP5},
	{"num6", KEY_KP6},           {"num7", KEY_KP7},
	{"num8", KEY_KP8},           {"num9", KEY_KP9},
	{"numadd", KEY_KPPLUS},      {"numsub", KEY_KPMINUS},
	{"nummult", KEY_KPASTERISK}, {"numdiv", KEY_KPSLASH},
	{"numdec", KEY_KPDOT},       {"mediaplaypause", KEY_PLAYPAUSE},
	{"mediastop", KEY_STOPCD},   {"medianexttrack", KEY_NEXTSONG},
	{"mediaprevioustrack", KEY_PREVIOUSSONG}, {NULL, 0}};

static struct device devices[MAX_DEVICES];
static int device_count;

static int find(const struct name *table, const char *name) {
	for (; table->name; table++)
		if (!strcmp(table->name, name)) return table->code;
	return -1;
}

static int key_code(const char *name) {
	int number;
	char rest;
	if (sscanf(name, "f%d%c", &number, &rest) == 1 && number >= 1 && number <= 24)
		return number <= 10 ? KEY_F1 + number - 1 : number <= 12 ? KEY_F11 + number - 11 : KEY_F13 + number - 13;
	if (name[0] && !name[1]) {
		if (isdigit((unsigned char)name[0])) return name[0] == '0' ? KEY_0 : KEY_1 + name[0] - '1';
		const char *place = strchr(places, name[0]);
		if (place) return KEY_Q + (int)(place - places);
	}
	return find(key_names, name);
}

static int read_hotkey(const char *text) {
	char part[64];
	while (*text) {
		size_t length = 0;
		for (; *text && *text != '+'; text++)
			if (!strchr(" _", *text) && length < sizeof part - 1) part[length++] = (char)tolower((unsigned char)*text);
		part[length] = 0;
		if (*text) text++;
		if (!length) continue;
		int is_right = !strncmp(part, "right", 5) && part[5];
		int modifier = find(modifier_names, is_right ? part + 5 + (part[5] == '-') : part);
		if (modifier >= 0) {
			needs[modifier] = is_right ? RIGHT : EITHER;
			continue;
		}
		if (hotkey) return 0;
		hotkey = key_code(part);
		if (hotkey <= 0) return 0;
	}
	return hotkey || needs[0] || needs[1] || needs[2] || needs[3];
}

static int is_set(const unsigned char *bits, int code) {
	return bits[code / 8] >> (code % 8) & 1;
}
static int is_down(int code) {
	for (int i = 0; i < device_count; i++)
		if (is_set(devices[i].keys, code)) return 1;
	return 0;
}

// A press needs exactly these modifiers. What is added later doesn't end it.
static int is_complete(int is_exact) {
	for (int i = 0; i < 4; i++) {
		int right = is_down(modifiers[i][1]), any = right || is_down(modifiers[i][0]);
		if (needs[i] == UP ? is_exact && any : needs[i] == RIGHT ? !right : !any) return 0;
	}
	return !hotkey || is_down(hotkey);
}

static int is_trigger(int code) {
	if (hotkey) return code == hotkey;
	for (int i = 0; i < 4; i++)
		if (code == modifiers[i][0] || code == modifiers[i][1]) return 1;
	return 0;
}

static long long now_ms(void) {
	struct timespec time;
	clock_gettime(CLOCK_MONOTONIC, &time);
	return time.tv_sec * 1000LL + time.tv_nsec / 1000000;
}

static int is_pressed;
static long long told_at;

static void tell(const char *line) {
	puts(line);
	told_at = now_ms();
}
static void follow(int pressed_code) {
	if (is_pressed && !is_complete(0)) {
		is_pressed = 0;
		tell("KEY_UP");
	} else if (!is_pressed && is_trigger(pressed_code) && is_complete(1)) {
		is_pressed = 1;
		tell("KEY_DOWN");
	}
}

static void close_device(int index) {
	struct device gone = devices[index];
	close(gone.file);
	devices[index] = devices[--device_count];
	follow(0); // an unplugged keyboard holds nothing
	fprintf(stderr, "%s is gone\n", gone.name);
}

static void read_device(int index) {
	struct device *device = &devices[index];
	struct input_event events[64];
	ssize_t size = read(device->file, events, sizeof events);
	if (size <= 0) {
		if (size == 0 || (errno != EAGAIN && errno != EINTR)) close_device(index);
		return;
	}
	for (size_t i = 0; i < (size_t)size / sizeof *events; i++) {
		const struct input_event *event = &events[i];
		if (event->type == EV_SYN && event->code == SYN_DROPPED) { // the kernel lost some: ask how the keys stand
			if (ioctl(device->file, EVIOCGKEY(BYTES), device->keys) < 0) memset(device->keys, 0, BYTES);
			follow(0);
		}
		if (event->type != EV_KEY || event->value == 2 || event->code > KEY_MAX) continue; // 2: the key repeats
		unsigned char bit = (unsigned char)(1 << (event->code % 8));
		if (event->value) device->keys[event->code / 8] |= bit;
		else device->keys[event->code / 8] &= (unsigned char)~bit;
		follow(event->value ? event->code : 0);
	}
}

static int is_keyboard(int file) {
	struct stat info;
	unsigned char keys[BYTES] = {0};
	if (fstat(file, &info) < 0 || !S_ISCHR(info.st_mode)) return 1; // a recording
	return ioctl(file, EVIOCGBIT(EV_KEY, BYTES), keys) >= 0 && (is_set(keys, KEY_LEFTCTRL) || is_set(keys, hotkey));
}

// Answers whether some device could not be opened.
static int open_devices(const char *folder) {
	int is_denied = 0;
	DIR *list = opendir(folder);
	if (!list) return 1;
	for (struct dirent *entry; (entry = readdir(list));) {
		char path[512];
		int is_known = 0;
		if (strncmp(entry->d_name, "event", 5) || strlen(entry->d_name) >= sizeof devices[0].name) continue;
		for (int i = 0; i < device_count; i++) is_known |= !strcmp(devices[i].name, entry->d_name);
		if (is_known || device_count == MAX_DEVICES) continue;
		snprintf(path, sizeof path, "%s/%s", folder, entry->d_name);
		int file = open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC);
		if (file < 0) {
			is_denied |= errno == EACCES || errno == EPERM;
		} else if (!is_keyboard(file)) {
			close(file);
		} else {
			struct device *device = &devices[device_count++];
			memset(device, 0, sizeof *device);
			device->file = file;
			strcpy(device->name, entry->d_name);
		}
	}
	closedir(list);
	return is_denied;
}

int main(int count, char **arguments) {
	const char *folder = getenv("CORVALEN_INPUT_FOLDER");
	if (!folder) folder = "/dev/input";
	setvbuf(stdout, NULL, _IOLBF, 0);
	prctl(PR_SET_PDEATHSIG, SIGTERM);
	if (count != 2 || !read_hotkey(arguments[1])) {
		fprintf(stderr, "Not a hotkey that this program can watch\n");
		return 2;
	}
	int changes = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
	inotify_add_watch(changes, folder, IN_CREATE | IN_ATTRIB); // rights are given after a device has appeared
	if (open_devices(folder) && device_count == 0) {
		puts("NO_PERMISSION");
		return 1;
	}
	puts("READY");
	for (;;) {
		struct pollfd files[MAX_DEVICES + 1];
		int open_count = device_count;
		for (int i = 0; i < open_count; i++) files[i] = (struct pollfd){devices[i].file, POLLIN, 0};
		files[open_count] = (struct pollfd){changes, POLLIN, 0};
		long long wait = is_pressed ? told_at + HELD_MS - now_ms() : -1;
		if (poll(files, (nfds_t)open_count + 1, is_pressed && wait < 0 ? 0 : (int)wait) < 0 && errno != EINTR) return 1;
		for (int i = open_count - 1; i >= 0; i--) // closing one moves the last into its place
			if (files[i].revents) read_device(i);
		if (files[open_count].revents) {
			char ignored[4096];
			while (read(changes, ignored, sizeof ignored) > 0) continue;
			open_devices(folder);
		}
		if (is_pressed && now_ms() - told_at >= HELD_MS) tell("KEY_HELD");
	}
}
