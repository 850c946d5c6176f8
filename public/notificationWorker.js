// Shows the app's notifications: only those of a service worker can be found and closed after a reload.
// It has no "fetch" handler, so pages load as if it were not there.

self.addEventListener("install", () => self.skipWaiting());

// Tells a window its name, which notifications carry to lead back to it.
self.addEventListener("message", ({ ports, source }) => ports[0]?.postMessage(source.id));

self.addEventListener("notificationclick", (event) => {
  event.notification.close();
  event.waitUntil(lead(event.notification));
});

async function lead({ tag, data }) {
  const tap = { identifier: tag, data: data.content };
  const windows = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  const window = windows.find(({ id }) => id === data.window) ?? windows[0];
  // A page that is starting does not listen yet, and reads it then.
  const taps = await self.caches.open("notification-tap");
  await taps.put("/notification-tap", Response.json(tap));
  window?.postMessage({ notificationTap: tap });
  await (window ? window.focus() : self.clients.openWindow("/"));
}
