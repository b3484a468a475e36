import type { Channels } from '../../host/channels.ts'
import { pageViewCommands as commands } from '../../protocol/page_views.ts'
import type { ChannelMethod } from '../../protocol/wire/wire.ts'
import { isCapturing } from './captures.ts'
import { findDropped } from './dropped_documents.ts'
import { readFramedTexts } from './framed_texts.ts'
import { hasFramesFromElsewhere, pictureFrames } from './frames_on_paper.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { printFrame, printWithSelection, renewPrintPreview } from './printing.ts'
import { endDialogs } from './silent_page.ts'
import { haltSound, setExecutionActive } from './stand_still.ts'
import { runUnseen } from './unseen_page.ts'

/** What the window asks of one view that is there. */
export function serveViewCommands(
  channels: Channels,
  viewOf: (viewId: number) => LiveView,
  whenOpen: (viewId: number) => Promise<void> | undefined,
): void {
  const serve = <T extends { readonly viewId: number }, G>(
    command: ChannelMethod<T, G>,
    answer: (view: LiveView, details: T) => G | Promise<G>,
  ) =>
    channels.serve(command, (details) => {
      const run = () => answer(viewOf(details.viewId), details)
      return whenOpen(details.viewId)?.then(run) ?? run()
    })

  serve(commands.load, async ({ loads, firstDocument, keptAnswers }, { request, silenceMs, place }) => {
    await Promise.all([firstDocument.prepare(request.url ?? ''), keptAnswers?.want(place)])
    const isSilent = silenceMs !== undefined && loads.hearsNothing(silenceMs)
    loads.start(request)
    return isSilent
  })
  serve(commands.noteStep, ({ keptAnswers }, step) => keptAnswers?.keep(step))
  serve(commands.skipCache, ({ loads }) => loads.skipCache())
  serve(commands.askToLeave, ({ departures }, { url, isStep }) => departures.askAhead({ url, isStep }))
  serve(commands.holdsChanges, ({ departures }) => departures.wouldHold())
  serve(commands.readHistory, ({ history }) => history.read())
  serve(commands.goToHistoryEntry, ({ history }, { entryId }) => history.goTo(entryId))

  serve(commands.setSettings, (view, { settings }) => view.settings.change(settings))
  serve(commands.resize, ({ settings }, size) => settings.resize(size))
  serve(commands.setObscuredContentInsets, ({ settings }, { insets }) => settings.coverEdges(insets))

  serve(commands.evaluateJavascript, ({ worlds }, { source }) => worlds.evaluate(source))
  serve(commands.callAsyncJavaScript, ({ worlds }, { functionBody, arguments: values }) =>
    worlds.callAsyncJavaScript(functionBody, values),
  )
  serve(commands.askPage, ({ worlds }, { frameId, name, value }) => worlds.ask(name, value, frameId))
  serve(commands.hearLastWords, ({ lastWords }, { secret, message }) => lastWords.receive(secret, message))
  serve(commands.addUserScript, ({ scripts }, { userScript }) => scripts.addUserScript(userScript, false))
  serve(commands.removeUserScriptsByGroupName, ({ scripts }, { groupName }) => scripts.removeGroup(groupName))

  serve(commands.findAll, ({ find }, { find: text, ...how }) => find.all({ text, ...how }))
  serve(commands.findNext, ({ find }, { forward }) => find.next(forward))
  serve(commands.clearMatches, ({ find }) => find.clear())
  serve(commands.finishFind, ({ find }) => find.finish())

  serve(commands.readFramedTexts, (view, { asShown }) => readFramedTexts(view, asShown))

  serve(commands.findDropped, (view, { frameId }) => findDropped(view, frameId))
  serve(commands.takeZoomWheel, ({ sizeGestures }) => sizeGestures.takeWheel())
  serve(commands.pinch, ({ sizeGestures }, { factor, x, y }) => sizeGestures.pinch({ factor, x, y }))

  serve(commands.printFrame, printFrame)
  serve(commands.hasFramesFromElsewhere, hasFramesFromElsewhere)
  serve(commands.pictureFrames, pictureFrames)
  serve(commands.printWithSelection, (view) => printWithSelection(view, view.targetId))
  serve(commands.renewPrintPreview, renewPrintPreview)
  serve(commands.isCapturing, isCapturing)
  serve(commands.getCertificate, ({ certificates }) => certificates.current())
  serve(commands.runUnseen, runUnseen)
  serve(commands.setExecutionActive, setExecutionActive)
  serve(commands.haltSound, haltSound)
  serve(commands.watchWork, ({ work }, { isWatched }) => work.watch(isWatched))
  serve(commands.isAtWork, ({ work }) => work.isUnderWay())
  serve(commands.endDialogs, endDialogs)
  serve(commands.terminate, ({ session }) => {
    // Whoever answered would not be gone.
    session.send('Page.crash').catch(ignoreIfGone)
  })
}
