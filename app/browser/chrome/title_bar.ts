import { atom } from 'jotai'
import { glassModalStackProvider, isHiddenBelow } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { hasSuggestionsProvider } from '../omnibox/omnibox.ts'
import { workspaceDestinationProvider } from '../scene/scene_state.ts'
import { activeWindowProvider } from '../workspace/workspace.ts'
import { cssColour, edgeColoursProvider } from './edge_colours.ts'

/** On a phone the page begins right below the title bar, which goes on in the colour of its first line. */
export const titleBarColourProvider = atom((get) => {
  const [top] = get(edgeColoursProvider)
  const isPageBelow = !get(desktopLayoutProvider) && get(workspaceDestinationProvider) === 'fullscreen'
  const isPrivate = get(activeWindowProvider)?.settings.incognito
  // On a phone they cover the page, up to the window's edge.
  const isCovered = get(hasSuggestionsProvider)
  return isPageBelow && !isPrivate && !isCovered && top !== null ? cssColour(top) : undefined
})

/** As `--background` of a private window. */
const privateColour = '#2b2539'

/** What lies below the window's own buttons: the engine draws them light or dark by it. None is that of the theme. */
const buttonGroundProvider = atom((get) => {
  if (isHiddenBelow(get(glassModalStackProvider))) return undefined
  return get(activeWindowProvider)?.settings.incognito ? privateColour : get(titleBarColourProvider)
})

let meta: HTMLMetaElement | undefined

store.sub(buttonGroundProvider, () => {
  const colour = store.get(buttonGroundProvider)
  meta?.remove()
  meta = undefined
  if (colour === undefined) return
  meta = document.createElement('meta')
  meta.name = 'theme-color'
  meta.content = colour
  // The first one counts; those of the theme stay behind it.
  document.head.prepend(meta)
})
