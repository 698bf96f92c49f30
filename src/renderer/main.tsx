import "./app/app.css";

const HIDDEN_WINDOW_MS = 100;

// The window can be shown with its ground while the rest is still being loaded. One that is hidden paints nothing.
const firstFrame = new Promise((resolve) => {
	requestAnimationFrame(() => setTimeout(resolve));
	setTimeout(resolve, HIDDEN_WINDOW_MS);
});
void Promise.all([import("./start/drawApp.tsx"), firstFrame]).then(([{ drawApp }]) => drawApp());
