// The desktop's own way to press keys in other applications: its portal, over D-Bus. Nothing is freed: the program ends
// at once.
#include <stdio.h>
#include <string.h>

#include "bus.h"

#define CALL_MS 5000
#define ACCEPTED 0
#define DENIED 1
#define UNREACHABLE -1

static void *message;
static Iterator body, options;
static const char *session;

static void begin_call(const char *method)
{
	message = dbus_message_new_method_call("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
	                                       "org.freedesktop.portal.RemoteDesktop", method);
	dbus_message_iter_init_append(message, &body);
	if (session)
		dbus_message_iter_append_basic(&body, 'o', &session);
}

static void begin_options(void)
{
	dbus_message_iter_open_container(&body, 'a', "{sv}", &options);
}

static void add_option(const char *name, const char *type, const void *value)
{
	Iterator entry, variant;
	dbus_message_iter_open_container(&options, 'e', NULL, &entry);
	dbus_message_iter_append_basic(&entry, 's', &name);
	dbus_message_iter_open_container(&entry, 'v', type, &variant);
	dbus_message_iter_append_basic(&variant, *type, value);
	dbus_message_iter_close_container(&entry, &variant);
	dbus_message_iter_close_container(&options, &entry);
}

static void *send_call(void)
{
	return dbus_connection_send_with_reply_and_block(bus, message, CALL_MS, NULL);
}

// The reply only names the question; the answer comes as a signal, once the user has decided.
static int ask(const char *wanted, const char **found)
{
	Iterator answer, results, entry, value;
	const char *question, *name;
	unsigned decision;
	dbus_message_iter_close_container(&body, &options);
	void *reply = send_call();
	if (!reply || !dbus_message_iter_init(reply, &answer) || dbus_message_iter_get_arg_type(&answer) != 'o')
		return UNREACHABLE;
	dbus_message_iter_get_basic(&answer, &question);
	do {
		while (!(message = dbus_connection_pop_message(bus)))
			if (!dbus_connection_read_write(bus, -1))
				return UNREACHABLE;
	} while (!dbus_message_is_signal(message, "org.freedesktop.portal.Request", "Response") ||
	         strcmp(dbus_message_get_path(message), question));

	dbus_message_iter_init(message, &answer);
	dbus_message_iter_get_basic(&answer, &decision);
	dbus_message_iter_next(&answer);
	for (dbus_message_iter_recurse(&answer, &results); dbus_message_iter_get_arg_type(&results) == 'e';
	     dbus_message_iter_next(&results)) {
		dbus_message_iter_recurse(&results, &entry);
		dbus_message_iter_get_basic(&entry, &name);
		dbus_message_iter_next(&entry);
		dbus_message_iter_recurse(&entry, &value);
		if (!strcmp(name, wanted) && dbus_message_iter_get_arg_type(&value) == 's')
			dbus_message_iter_get_basic(&value, found);
	}
	return decision;
}

// The token spares the user the question; a new one takes its place each time.
static int open_portal(const char **token)
{
	const char *name = "corvalen", *nothing = "", *handle = NULL, *old_token = *token;
	unsigned keyboard = 1, until_revoked = 2;
	int decision;
	bus = dbus_bus_get(0, NULL);
	if (!bus)
		return UNREACHABLE;
	dbus_bus_add_match(bus, "type='signal',interface='org.freedesktop.portal.Request',member='Response'", NULL);

	begin_call("CreateSession");
	begin_options();
	add_option("session_handle_token", "s", &name);
	decision = ask("session_handle", &handle);
	if (decision != ACCEPTED || !handle)
		return decision == ACCEPTED ? UNREACHABLE : decision;
	session = handle;

	begin_call("SelectDevices");
	begin_options();
	add_option("types", "u", &keyboard);
	add_option("persist_mode", "u", &until_revoked);
	if (old_token)
		add_option("restore_token", "s", &old_token);
	decision = ask("", &nothing);
	if (decision != ACCEPTED)
		return decision;

	begin_call("Start");
	dbus_message_iter_append_basic(&body, 's', &nothing);
	begin_options();
	*token = NULL;
	return ask("restore_token", token);
}

static int press_in_portal(int code, unsigned is_down)
{
	begin_call("NotifyKeyboardKeycode");
	begin_options();
	dbus_message_iter_close_container(&body, &options);
	dbus_message_iter_append_basic(&body, 'i', &code);
	dbus_message_iter_append_basic(&body, 'u', &is_down);
	return send_call() != NULL;
}
