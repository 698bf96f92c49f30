// libs: -lX11 -lXtst -ldl
// Presses the paste keys once: Ctrl+V, or with --shift-insert or --terminal Shift+Insert or Ctrl+Shift+V.
// They go through the X server's test extension, to the window named by --window; with --uinput through a virtual
// keyboard of the kernel, which Wayland can't tell from a real one; with --portal the desktop presses them, once the
// user has allowed it. Then a token is printed, to be given back with --restore-token. Status 0: pressed. 3: the user
// said no. 5: this way isn't there.
// With --media-play-pause it presses that key instead.
#include <X11/XF86keysym.h>
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <errno.h>
#include <fcntl.h>
#include <linux/uinput.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/ioctl.h>
#include <time.h>
#include <unistd.h>

#include "portal.h"

#define ACTIVATE_MS 500
#define REFUSED 3
#define NOT_THERE 5

// One key as the kernel and as X name it.
struct key {
	int code;
	KeySym symbol;
};
static const struct key control = {KEY_LEFTCTRL, XK_Control_L}, shift = {KEY_LEFTSHIFT, XK_Shift_L};
static const struct key insert = {KEY_INSERT, XK_Insert}, letter = {KEY_V, XK_v};
static const struct key play = {KEY_PLAYPAUSE, XF86XK_AudioPlay};
static const struct key *chord[3];
static int length;

static void pause_ms(int ms)
{
	struct timespec time = {ms / 1000, ms % 1000 * 1000000L};
	nanosleep(&time, NULL);
}

static int fail(const char *what)
{
	fprintf(stderr, "%s\n", what);
	return 1;
}

// ---- X server

// The window may have closed meanwhile: that is no reason to end without a word.
static int ignore_error(Display *display, XErrorEvent *event)
{
	(void)display;
	(void)event;
	return 0;
}

static Window active_window(Display *display)
{
	Atom type;
	int format;
	unsigned long count = 0, rest;
	unsigned char *data = NULL;
	Window active = None;
	XGetWindowProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_ACTIVE_WINDOW", False), 0, 1,
	                   False, XA_WINDOW, &type, &format, &count, &rest, &data);
	if (data && count == 1)
		active = *(Window *)data;
	if (data)
		XFree(data);
	return active;
}

static int activate(Display *display, Window window)
{
	if (active_window(display) == window)
		return 1;
	XEvent event = {.xclient = {.type = ClientMessage, .window = window, .format = 32}};
	event.xclient.message_type = XInternAtom(display, "_NET_ACTIVE_WINDOW", False);
	event.xclient.data.l[0] = 2; // on behalf of the user
	XSendEvent(display, DefaultRootWindow(display), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
	for (int waited = 0; waited < ACTIVATE_MS; waited += 5) {
		if (active_window(display) == window)
			return 1;
		pause_ms(5);
	}
	return 0;
}

// Another layout than the one in use may be the one that has a V.
static int layout_of(Display *display, KeyCode code, KeySym symbol, int current)
{
	if (XkbKeycodeToKeysym(display, code, current, 0) == symbol)
		return current;
	for (int layout = 0; layout < XkbNumKbdGroups; layout++)
		if (XkbKeycodeToKeysym(display, code, layout, 0) == symbol)
			return layout;
	return current;
}

static int press_in_x(Window window)
{
	Display *display = XOpenDisplay(NULL);
	int number, layout;
	XkbStateRec state = {0};
	KeyCode codes[3];
	if (!display)
		return fail("no X server");
	if (!XTestQueryExtension(display, &number, &number, &number, &number))
		return fail("the X server has no test extension");
	XSetErrorHandler(ignore_error);
	if (window != None && !activate(display, window))
		return fail("the window can't be activated");

	// Where no layout has a V, programs don't hear it whatever key is pressed. These two keys are on all keyboards.
	if (chord[length - 1] == &letter && !XKeysymToKeycode(display, letter.symbol)) {
		chord[0] = &shift;
		chord[1] = &insert;
		length = 2;
	}
	XkbGetState(display, XkbUseCoreKbd, &state);
	layout = state.group;
	for (int at = 0; at < length; at++) {
		codes[at] = XKeysymToKeycode(display, chord[at]->symbol);
		if (!codes[at])
			codes[at] = chord[at]->code + 8; // no layout has it: the place where others have it
		if (chord[at] == &letter)
			layout = layout_of(display, codes[at], letter.symbol, state.group);
	}
	if (layout != state.group)
		XkbLockGroup(display, XkbUseCoreKbd, layout);
	for (int at = 0; at < length; at++)
		XTestFakeKeyEvent(display, codes[at], True, CurrentTime);
	for (int at = length - 1; at >= 0; at--)
		XTestFakeKeyEvent(display, codes[at], False, CurrentTime);
	if (layout != state.group)
		XkbLockGroup(display, XkbUseCoreKbd, state.group);
	XSync(display, False);
	XCloseDisplay(display);
	return 0;
}

// ---- kernel

static int send_event(int file, int type, int code, int value)
{
	struct input_event event = {.type = type, .code = code, .value = value};
	return write(file, &event, sizeof event) == sizeof event;
}

static int press_in_kernel(void)
{
	struct uinput_setup setup = {.id = {.bustype = BUS_VIRTUAL}, .name = "Corvalen paste"};
	int is_sent = 1;
	int file = open("/dev/uinput", O_WRONLY | O_NONBLOCK);
	if (file < 0)
		return fail(strerror(errno));
	ioctl(file, UI_SET_EVBIT, EV_KEY);
	for (int at = 0; at < length; at++)
		ioctl(file, UI_SET_KEYBIT, chord[at]->code);
	if (ioctl(file, UI_DEV_SETUP, &setup) < 0 || ioctl(file, UI_DEV_CREATE) < 0)
		return fail(strerror(errno));
	pause_ms(200); // until the compositor has opened the new keyboard; it misses what comes before
	for (int at = 0; at < length; at++)
		is_sent &= send_event(file, EV_KEY, chord[at]->code, 1) && send_event(file, EV_SYN, SYN_REPORT, 0);
	pause_ms(10);
	for (int at = length - 1; at >= 0; at--)
		is_sent &= send_event(file, EV_KEY, chord[at]->code, 0) && send_event(file, EV_SYN, SYN_REPORT, 0);
	pause_ms(50); // and until it has read them
	ioctl(file, UI_DEV_DESTROY);
	close(file);
	return is_sent ? 0 : fail("the keys were not taken");
}

// ---- desktop

static int press_in_desktop(const char *token)
{
	int is_sent = 1;
	if (!load_bus())
		return NOT_THERE;
	switch (open_portal(&token)) {
	case ACCEPTED:
		break;
	case DENIED:
		return REFUSED;
	default:
		return fail("the portal doesn't answer");
	}
	for (int at = 0; at < length; at++)
		is_sent &= press_in_portal(chord[at]->code, 1);
	for (int at = length - 1; at >= 0; at--)
		is_sent &= press_in_portal(chord[at]->code, 0);
	pause_ms(50); // the desktop forgets keys that it hasn't passed on when we go
	if (!is_sent)
		return fail("the keys were not taken");
	puts(token ? token : "once"); // no token would mean that the question was closed without an answer
	return 0;
}

int main(int count, char **arguments)
{
	Window window = None;
	const char *token = NULL;
	int uses_kernel = 0, uses_desktop = 0, is_terminal = 0, is_insert = 0, is_media = 0;
	for (int at = 1; at < count; at++) {
		const char *argument = arguments[at];
		if (!strcmp(argument, "--window") && at + 1 < count)
			window = strtoul(arguments[++at], NULL, 0);
		else if (!strcmp(argument, "--shift-insert"))
			is_insert = 1;
		else if (!strcmp(argument, "--terminal"))
			is_terminal = 1;
		else if (!strcmp(argument, "--media-play-pause"))
			is_media = 1;
		else if (!strcmp(argument, "--uinput"))
			uses_kernel = 1;
		else if (!strcmp(argument, "--portal"))
			uses_desktop = 1;
		else if (!strcmp(argument, "--restore-token") && at + 1 < count)
			token = arguments[++at];
		else
			return fail("unknown argument");
	}
	if (is_media) {
		chord[length++] = &play;
		return getenv("WAYLAND_DISPLAY") ? press_in_kernel() : press_in_x(None);
	}
	if (!is_insert)
		chord[length++] = &control;
	if (is_insert || is_terminal)
		chord[length++] = &shift;
	chord[length++] = is_insert ? &insert : &letter;
	if (uses_desktop)
		return press_in_desktop(token);
	return uses_kernel ? press_in_kernel() : press_in_x(window);
}
