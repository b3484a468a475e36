import '../app/main.tsx'

/** What the lists of the start page show in the first frame that has them. */
function look(): void {
  const favourites = document.querySelector('[data-testid="home-favorites"]')
  const notebooks = document.querySelector('[data-testid="home-learning-list"]')
  if (!favourites || !notebooks) requestAnimationFrame(look)
  else
    Object.assign(globalThis, {
      firstLists: {
        favourites: favourites.querySelectorAll('[data-node]').length,
        // Without notebooks a line says so.
        areNotebooksKnown: notebooks.querySelector('p') !== null,
      },
    })
}
look()
