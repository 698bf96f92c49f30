// Runs before the first paint, so that a dark window never flashes white. The body follows once React has drawn.
const theme = localStorage.getItem("theme");
const isDark = theme === "auto" ? matchMedia("(prefers-color-scheme: dark)").matches : theme === "dark";
document.documentElement.classList.toggle("dark", isDark);

// Floating windows show nothing but their one thing, also before it is drawn.
const hasGround = /(panel|chat-popout|model-wizard)=true/.test(location.search);
document.documentElement.classList.toggle("floating", !hasGround);
