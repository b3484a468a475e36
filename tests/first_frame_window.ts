import '../app/main.tsx'

/** How many favourites the first frame with a start page shows. */
function look(): void {
  const favourites = document.querySelector('[data-testid="home-favorites"]')
  if (!favourites) requestAnimationFrame(look)
  else Object.assign(globalThis, { firstFavourites: favourites.querySelectorAll('[data-node]').length })
}
look()
