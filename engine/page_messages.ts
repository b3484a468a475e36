import type { CDPSession } from 'puppeteer-core'
import type { ChosenFile } from '../protocol/chosen_files.ts'
import type { PageReports } from '../protocol/page_reports.ts'
import type { PageFrame } from '../protocol/page_world.ts'
import type { AgentPages } from './views/agent/agent_pages.ts'
import type { ChosenFiles } from './views/chosen_files.ts'
import { findHiddenRoots, mediaControls } from './views/hidden_roots.ts'
import { ignoreIfGone } from './views/ignore_if_gone.ts'
import type { LiveView } from './views/live_view.ts'
import type { NewWindows } from './views/new_windows.ts'
import { loadPageAsset } from './views/page_assets.ts'
import type { CookieWatch } from './views/session_cookies.ts'
import { showSight } from './views/show_sight.ts'

type Take<Value> = (view: LiveView, value: Value, frame: PageFrame) => unknown

type TakenMessages = { readonly [N in keyof PageReports]?: Take<PageReports[N]> } & {
  /** Questions, which have an answer. */
  readonly knowsSession: Take<unknown>
  readonly sightFromFrame: Take<object>
  readonly openListOfFrame: Take<unknown>
  readonly fillListOfFrame: Take<unknown>
  readonly fetchAsset: Take<{ readonly url?: unknown }>
  readonly noteFiles: Take<readonly ChosenFile[]>
  readonly wantFiles: Take<readonly string[]>
}

interface PartsOfEngine {
  readonly agentPages: AgentPages
  readonly chosenFiles: ChosenFiles
  readonly cookies: CookieWatch
  readonly newWindows: NewWindows
  readonly ordinarySessions: () => CDPSession[]
}

/** What our scripts in pages say to the engine alone, by its name. The window hears all else. */
export function messageTakers({
  agentPages,
  chosenFiles,
  cookies,
  newWindows,
  ordinarySessions,
}: PartsOfEngine): ReadonlyMap<string, Take<unknown>> {
  const taken: TakenMessages = {
    act(view, act) {
      view.frames.isTouched = true
      view.frames.wish++
      if (act !== 'look') agentPages.noteAct(view)
      newWindows.noteAct(view, act)
    },
    openedLink: (view, url) => newWindows.noteLink(view, url),
    navigating: (view, navigation, { frameId }) => view.frames.noteNavigation(frameId, navigation),
    leaving: (view, _, { frameId }) => view.departures.begin(frameId),
    held: (view, wish, { frameId }) =>
      view.departures.decide(frameId, view.frames.mayHoldChanges ? wish : 'free'),
    session: (view, session, frame) => view.keptSession?.receive(frame, session),
    knowsSession: (view, digest, frame) => view.keptSession?.knows(frame, digest),
    signingIn(view) {
      if (!view.settings.current.incognito) cookies.followSignIn(ordinarySessions)
    },
    mediaHasKeyboard: (view, _, { frameId }) => findHiddenRoots(view.worlds, frameId, mediaControls),
    zoomKey: (view) => view.sizeGestures.takeWheel(),
    pinch: (view, pinch) => view.sizeGestures.pinch(pinch),
    matchLowered: ({ find }) => find.showAgain(),
    lowered: (view) => view.tellFrames('showField'),
    sight(view, sight, { isMainFrame }) {
      if (isMainFrame) showSight(view, sight).catch(ignoreIfGone)
    },
    matches: (view, places, { frameId }) => view.find.place(frameId, places),
    sightFromFrame: ({ worlds }, corner, { frameId }) => worlds.tellAround(frameId, 'sightFromFrame', corner),
    openListOfFrame: ({ worlds, targetId }, list) =>
      worlds.ask('openListOfFrame', list, targetId, { userGesture: true }),
    fillListOfFrame: ({ worlds }, list) => worlds.ask('fillListOfFrame', list),
    fetchAsset: (view, { url }, { frameId }) => loadPageAsset(view, frameId, String(url)),
    noteFiles: (view, chosen, frame) => chosenFiles.note(view, chosen, frame),
    wantFiles: (view, places, frame) => chosenFiles.give(view, places, frame),
  }
  return new Map(Object.entries(taken) as [string, Take<unknown>][])
}
