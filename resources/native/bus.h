// D-Bus, for programs that must be there without it, too: the library is looked for when it is needed.
#include <dlfcn.h>

typedef struct {
	void *space[16]; // more than the library uses
} Iterator;

#define FUNCTIONS(EACH) \
	EACH(void *, dbus_bus_get, (int kind, void *error)) \
	EACH(int, dbus_bus_register, (void *bus, void *error)) \
	EACH(void, dbus_bus_add_match, (void *bus, const char *rule, void *error)) \
	EACH(void *, dbus_connection_open_private, (const char *address, void *error)) \
	EACH(void *, dbus_connection_send_with_reply_and_block, (void *bus, void *message, int ms, void *error)) \
	EACH(int, dbus_connection_read_write, (void *bus, int ms)) \
	EACH(void *, dbus_connection_pop_message, (void *bus)) \
	EACH(void *, dbus_message_new_method_call, (const char *, const char *, const char *, const char *)) \
	EACH(void, dbus_message_unref, (void *message)) \
	EACH(int, dbus_message_has_signature, (void *message, const char *signature)) \
	EACH(int, dbus_message_is_signal, (void *message, const char *interface, const char *name)) \
	EACH(const char *, dbus_message_get_path, (void *message)) \
	EACH(void, dbus_message_iter_init_append, (void *message, Iterator *)) \
	EACH(int, dbus_message_iter_append_basic, (Iterator *, int type, const void *value)) \
	EACH(int, dbus_message_iter_open_container, (Iterator *, int type, const char *signature, Iterator *inner)) \
	EACH(int, dbus_message_iter_close_container, (Iterator *, Iterator *inner)) \
	EACH(int, dbus_message_iter_init, (void *message, Iterator *)) \
	EACH(int, dbus_message_iter_get_arg_type, (Iterator *)) \
	EACH(void, dbus_message_iter_get_basic, (Iterator *, void *value)) \
	EACH(void, dbus_message_iter_recurse, (Iterator *, Iterator *inner)) \
	EACH(int, dbus_message_iter_next, (Iterator *))

#define DECLARE(result, name, arguments) static result(*name) arguments;
#define FIND(result, name, arguments) \
	if (!(name = (result(*) arguments)dlsym(library, #name))) \
		return 0;
FUNCTIONS(DECLARE)

static void *bus;

static int load_bus(void)
{
	void *library = dlopen("libdbus-1.so.3", RTLD_NOW);
	if (!library)
		return 0;
	FUNCTIONS(FIND)
	return 1;
}
