// libs: -ldl
// Gets a text that was just pasted on its standard input, finds the field that holds it, and prints each new value of
// that field as CHANGED_B64:, for as long as somebody listens. Programs tell of their fields over the accessibility bus.
// Without such a field it ends with NO_ELEMENT, where nothing has the focus, or NO_VALUE.
// With --focused it answers each line of its standard input with the name of the field that has the keyboard. Where
// nobody knows, that line is empty.
#include <poll.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>

#include "bus.h"

#define CALL_MS 1000
#define ANSWER_US 400000       // dictated words wait for it
#define POLL_MS 500
#define TRIES 4                // a busy program takes the text late
#define MOST_CALLS 5000        // for each of them: very large windows are given up
#define MOST_CHILDREN 1000     // a spreadsheet makes an object for each cell, and would never end
#define MOST_CHARACTERS 200000 // reading more twice a second would slow the other program
#define ACTIVE 1
#define FOCUSED 12
#define SHOWING 25
#define PASSWORD 40
#define TEXT 61
#define ENTRY 79
#define ATSPI "org.a11y.atspi."
#define MARK "\xef\xbf\xbc" // stands in a text for an element with a text of its own

struct element {
	const char *owner, *path;
};
static char *pasted;
static int calls;

static void *begin(struct element at, const char *interface, const char *method, Iterator *body)
{
	void *request = dbus_message_new_method_call(at.owner, at.path, interface, method);
	dbus_message_iter_init_append(request, body);
	return request;
}

// The answer, if it is what was asked for. Most are kept until the end: elements are names in them.
static void *ask(void *request, const char *signature, Iterator *answer)
{
	void *reply = calls++ < MOST_CALLS ? dbus_connection_send_with_reply_and_block(bus, request, CALL_MS, NULL) : NULL;
	dbus_message_unref(request);
	if (!reply || !dbus_message_has_signature(reply, signature))
		return NULL;
	dbus_message_iter_init(reply, answer);
	return reply;
}

static int read_element(Iterator *at, struct element *found)
{
	Iterator pair;
	if (dbus_message_iter_get_arg_type(at) != 'r')
		return 0;
	dbus_message_iter_recurse(at, &pair);
	dbus_message_iter_get_basic(&pair, &found->owner);
	dbus_message_iter_next(&pair);
	dbus_message_iter_get_basic(&pair, &found->path);
	dbus_message_iter_next(at);
	return 1;
}

static int read_property(struct element at, const char *interface, const char *name, int type, void *value)
{
	Iterator body, answer, content;
	void *request = begin(at, "org.freedesktop.DBus.Properties", "Get", &body);
	dbus_message_iter_append_basic(&body, 's', &interface);
	dbus_message_iter_append_basic(&body, 's', &name);
	if (!ask(request, "v", &answer))
		return 0;
	dbus_message_iter_recurse(&answer, &content);
	if (dbus_message_iter_get_arg_type(&content) != type)
		return 0;
	dbus_message_iter_get_basic(&content, value);
	return 1;
}

// Asked before any answer of that size: no program can be stopped once it prepares one.
static int has_at_most(int most, struct element at, const char *interface, const char *property)
{
	int count;
	return read_property(at, interface, property, 'i', &count) && count >= 0 && count <= most;
}

static int children_of(struct element parent, Iterator *children)
{
	Iterator body, answer;
	if (!has_at_most(MOST_CHILDREN, parent, ATSPI "Accessible", "ChildCount") ||
	    !ask(begin(parent, ATSPI "Accessible", "GetChildren", &body), "a(so)", &answer))
		return 0;
	dbus_message_iter_recurse(&answer, children);
	return 1;
}

static unsigned states_of(struct element at)
{
	Iterator body, answer, numbers;
	unsigned states = 0;
	if (ask(begin(at, ATSPI "Accessible", "GetState", &body), "au", &answer)) {
		dbus_message_iter_recurse(&answer, &numbers);
		if (dbus_message_iter_get_arg_type(&numbers) == 'u')
			dbus_message_iter_get_basic(&numbers, &states);
	}
	return states;
}

// ---- text

static char *text_of(struct element at)
{
	Iterator body, answer;
	const int from = 0, to = -1;
	const char *text;
	if (!has_at_most(MOST_CHARACTERS, at, ATSPI "Text", "CharacterCount"))
		return NULL;
	void *request = begin(at, ATSPI "Text", "GetText", &body);
	dbus_message_iter_append_basic(&body, 'i', &from);
	dbus_message_iter_append_basic(&body, 'i', &to);
	void *reply = ask(request, "s", &answer);
	if (!reply)
		return NULL;
	dbus_message_iter_get_basic(&answer, &text);
	char *copy = strdup(text);
	dbus_message_unref(reply);
	return copy;
}

static int follow(struct element *at, const char *interface, const char *method, int index)
{
	Iterator body, answer;
	void *request = begin(*at, interface, method, &body);
	dbus_message_iter_append_basic(&body, 'i', &index);
	return ask(request, "(so)", &answer) && read_element(&answer, at);
}

// A page's field may consist of paragraphs; the one with the pasted text is all that has to be watched.
static int find_holder(struct element *at)
{
	char *text = text_of(*at);
	int is_found = text && strstr(text, pasted);
	const char *mark = text;
	for (int index = 0; !is_found && mark && (mark = strstr(mark, MARK)); index++, mark++) {
		struct element inner = *at;
		if (follow(&inner, ATSPI "Hypertext", "GetLink", index) && follow(&inner, ATSPI "Hyperlink", "GetObject", 0) &&
		    find_holder(&inner)) {
			*at = inner;
			is_found = 1;
		}
	}
	free(text);
	return is_found;
}

// ---- focus

static int has_focus; // something has it, whether it holds the text or not

// Not the paragraphs of a letter, nor the cells of a table: people write on from one to the next.
static int is_field(struct element at)
{
	Iterator body, answer;
	unsigned role = 0;
	if (ask(begin(at, ATSPI "Accessible", "GetRole", &body), "u", &answer))
		dbus_message_iter_get_basic(&answer, &role);
	return role == PASSWORD || role == TEXT || role == ENTRY;
}

static int take_focused(struct element *at)
{
	has_focus = 1;
	return pasted ? find_holder(at) : is_field(*at);
}

static int search(struct element *at)
{
	Iterator children;
	struct element child;
	if (!children_of(*at, &children))
		return 0;
	while (read_element(&children, &child)) {
		unsigned states = states_of(child);
		if ((states & 1u << FOCUSED && take_focused(&child)) || (states & 1u << SHOWING && search(&child))) {
			*at = child;
			return 1;
		}
	}
	return 0;
}

static int is_chromium(struct element program)
{
	const char *toolkit;
	return read_property(program, ATSPI "Application", "ToolkitName", 's', &toolkit) && !strcmp(toolkit, "Chromium");
}

// Programs behind the one in front are left in peace. Chromium's windows never tell that they are in front: they are
// looked through when no other window is.
static int find_field(struct element *field)
{
	struct element desktop = {"org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root"}, program;
	Iterator all, programs, windows;
	int is_front_known = 0;
	calls = 0;
	if (!children_of(desktop, &all))
		return 0;
	for (programs = all; read_element(&programs, &program);) {
		if (!children_of(program, &windows))
			continue;
		while (read_element(&windows, field)) {
			if (!(states_of(*field) & 1u << ACTIVE))
				continue;
			is_front_known = 1;
			if (search(field))
				return 1;
		}
	}
	for (programs = all; !is_front_known && read_element(&programs, &program);) {
		if (!is_chromium(program) || !children_of(program, &windows))
			continue;
		while (read_element(&windows, field))
			if (search(field))
				return 1;
	}
	return 0;
}

// ---- talking

static int open_bus(void)
{
	Iterator answer;
	const char *address;
	if (!load_bus() || !(bus = dbus_bus_get(0, NULL)))
		return 0;
	void *request = dbus_message_new_method_call("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress");
	if (!ask(request, "s", &answer))
		return 0;
	dbus_message_iter_get_basic(&answer, &address);
	bus = dbus_connection_open_private(address, NULL);
	return bus && dbus_bus_register(bus, NULL);
}

static void read_pasted(void)
{
	size_t length = 0, space = 4096;
	pasted = malloc(space);
	while (pasted && !feof(stdin) && !ferror(stdin)) {
		length += fread(pasted + length, 1, space - length - 1, stdin);
		if (length == space - 1)
			pasted = realloc(pasted, space *= 2);
	}
	if (pasted && length > 0 && pasted[length - 1] == '\n')
		length--;
	if (pasted)
		pasted[length] = 0;
}

static void tell(const char *text)
{
	static const char digits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
	const unsigned char *bytes = (const unsigned char *)text;
	fputs("CHANGED_B64:", stdout);
	for (size_t left = strlen(text); left > 0; bytes += 3, left -= left < 3 ? left : 3) {
		unsigned group = bytes[0] << 16 | (left > 1 ? bytes[1] << 8 : 0) | (left > 2 ? bytes[2] : 0);
		putchar(digits[group >> 18]);
		putchar(digits[group >> 12 & 63]);
		putchar(left > 1 ? digits[group >> 6 & 63] : '=');
		putchar(left > 2 ? digits[group & 63] : '=');
	}
	putchar('\n');
	fflush(stdout);
}

static int is_heard_after_pause(void)
{
	struct pollfd listener = {.fd = 1};
	return poll(&listener, 1, POLL_MS) == 0;
}

// Each by a process of its own: what it reads goes with it, the bus may be another one the next time, and a busy program
// that tells too late is no longer asked.
static int answer_questions(void)
{
	struct element field;
	for (int status; getchar() != EOF; fflush(stdout)) {
		if (!fork()) {
			ualarm(ANSWER_US, 0);
			return !open_bus() || !find_field(&field) || printf("%s%s\n", field.owner, field.path) < 0;
		}
		if (wait(&status) < 0 || status)
			puts("");
	}
	return 0;
}

int main(int count, char **arguments)
{
	struct element field;
	if (count > 1 && !strcmp(arguments[1], "--focused"))
		return answer_questions();
	read_pasted();
	if (!pasted || !*pasted || !open_bus())
		return puts("NO_ELEMENT") < 0;
	for (int tries = 1; !find_field(&field); tries++) {
		if (tries == TRIES)
			return puts(has_focus ? "NO_VALUE" : "NO_ELEMENT") < 0;
		if (!is_heard_after_pause())
			return 0;
	}
	char *last = text_of(field), *now;
	for (; last && is_heard_after_pause(); last = now) {
		calls = 0;
		now = text_of(field);
		if (now && strcmp(now, last))
			tell(now);
		free(last);
	}
	return 0;
}
