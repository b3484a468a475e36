/**
 * The window can send a port only to the page itself. Before the page's own scripts hear of it, it goes on to the world
 * that has asked for it and listens for its name.
 */
addEventListener(
  'message',
  (event) => {
    if (!event.origin.startsWith('isolated-app:')) return
    event.stopImmediatePropagation()
    dispatchEvent(new MessageEvent(event.data, { ports: [...event.ports] }))
  },
  true,
)
