// libs: -shared -fPIC
// Loaded into a server that can't be told its address (LD_PRELOAD): whatever it listens on, only this computer reaches it.
#include <arpa/inet.h>
#include <string.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

int bind(int socket, const struct sockaddr *address, socklen_t length) {
	struct sockaddr_in local;
	if (length == sizeof local && address->sa_family == AF_INET) {
		memcpy(&local, address, sizeof local);
		local.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
		address = (struct sockaddr *)&local;
	}
	return syscall(SYS_bind, socket, address, length);
}
