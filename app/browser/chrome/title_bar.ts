import { atom } from 'jotai'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { workspaceDestinationProvider } from '../scene/scene_state.ts'
import { activeWindowProvider } from '../workspace/workspace.ts'
import { cssColour, edgeColoursProvider } from './edge_colours.ts'

/** On a phone the page begins right below the title bar, which goes on in the colour of its first line. */
export const titleBarColourProvider = atom((get) => {
  const [top] = get(edgeColoursProvider)
  const isPageBelow = !get(desktopLayoutProvider) && get(workspaceDestinationProvider) === 'fullscreen'
  const isPrivate = get(activeWindowProvider)?.settings.incognito
  return isPageBelow && !isPrivate && top !== null ? cssColour(top) : undefined
})

let meta: HTMLMetaElement | undefined

store.sub(titleBarColourProvider, () => {
  const colour = store.get(titleBarColourProvider)
  meta?.remove()
  meta = undefined
  if (colour === undefined) return
  meta = document.createElement('meta')
  meta.name = 'theme-color'
  meta.content = colour
  // The first one counts; those of the theme stay behind it.
  document.head.prepend(meta)
})
