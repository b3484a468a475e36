import { listenToAgent, listenToPerson } from './listen.ts'
import { isForText, reportClick, reportKeyPress, reportPress } from './reporter/acts.ts'
import { onActedBeside, tellActBeside } from './reporter/acts_beside.ts'
import { followAgentActs } from './reporter/clipboard.ts'
import {
  noteContextMenu,
  noteMarkedBefore,
  preferMenuToDrag,
  reportContextMenu,
} from './reporter/context_menu.ts'
import {
  lookForServiceWorker,
  noteDestination,
  reportLeaving,
  stopExternalLinks,
} from './reporter/departures.ts'
import { followHead, reportFullscreen, reportNavigation } from './reporter/document_state.ts'
import { offerToBrowser, takeDropped } from './reporter/dropped_documents.ts'
import './reporter/entered_elsewhere.ts'
import './reporter/first_sight.ts'
import { noteHeight } from './reporter/field_in_sight.ts'
import { reportMarkedByFinger } from './reporter/finger_handles.ts'
import { noteWritten, reportFormText } from './reporter/form_text.ts'
import { onWrittenInFrame, tellPageAround } from './reporter/framed_editors.ts'
import { noteGesture } from './reporter/gesture.ts'
import { playOnAfterFreezing } from './reporter/halted_media.ts'
import { watchForKeptKeys } from './reporter/kept_keys.ts'
import {
  noteActed,
  noteKeyboard,
  notePageShown,
  noteScrolled,
  noteTyped,
  reportLastState,
} from './reporter/kept_state.ts'
import { noteActInFrame, noteKeyboardCome, reportKeyboardLost } from './reporter/keyboard_return.ts'
import { reportKey } from './reporter/keys.ts'
import { hideLentKeyboard, noteListAtPress, openListInPlace, placeCalendar } from './reporter/list_places.ts'
import { dropLongSteps } from './reporter/long_steps.ts'
import { handOverDocument } from './reporter/made_documents.ts'
import { noteMediaWithKeyboard } from './reporter/media_controls.ts'
import { noteLeavingPlaces } from './reporter/names_around.ts'
import { noteOpenList } from './reporter/open_list.ts'
import { reportPinch } from './reporter/pinch.ts'
import { fitPlainText } from './reporter/plain_text.ts'
import { noteFingerTaken, reportArrival, reportMouse, reportTouch } from './reporter/pointers.ts'
import './reporter/printing.ts'
import { keepReadingPlace, noteReadingPlace, noteReadingPlaceAfter } from './reporter/reading_place.ts'
import './reporter/saved_link.ts'
import { noteScroll, reportWheel } from './reporter/scrolling.ts'
import { lookWhenLeft, noteSessionUse } from './reporter/session.ts'
import './reporter/selected_words.ts'
import { forgetFieldsBefore, keepFieldsBefore, noteFieldsBefore } from './reporter/set_fields.ts'
import { askForSight } from './reporter/sight.ts'
import { noteSecret, reportSignIn } from './reporter/sign_in.ts'
import './reporter/shown_file.ts'
import { keepStandInApart } from './reporter/stand_in_list.ts'
import './reporter/standing_page.ts'
import {
  leaveSuggestions,
  moveInSuggestions,
  pressSuggestions,
  suggestForText,
} from './reporter/suggestions.ts'
import { tellAgain } from './reporter/told_again.ts'
import { reportTwoFingerPull } from './reporter/two_finger_pull.ts'
import { noteKeyboardLost, noteKeyUp } from './reporter/typed_ahead.ts'
import { delayTypedTime, noteChosenTime, noteTypedTime, tellTypedTime } from './reporter/typed_times.ts'
import {
  noteMarked,
  noteWorkByClick,
  noteWorkByDrop,
  noteWorkByFinger,
  noteWorkByKey,
} from './reporter/work.ts'
import { noteZoomWheel, reportZoomKey } from './reporter/zoom_wheel.ts'

/** Runs in every frame of every page before anything else: it must cost next to nothing until a person acts. */
followAgentActs()
// First of all: a key or a press that chooses a suggestion is for nobody else.
listenToPerson(
  {
    pointerdown: pressSuggestions,
    mousedown: pressSuggestions,
    pointerup: pressSuggestions,
    mouseup: pressSuggestions,
    click: pressSuggestions,
    keydown: moveInSuggestions,
  },
  { capture: true },
)
listenToPerson({ input: keepStandInApart })
listenToPerson({
  focus: hideLentKeyboard,
  focusin: hideLentKeyboard,
  blur: hideLentKeyboard,
  focusout: hideLentKeyboard,
})
listenToPerson({
  input: suggestForText,
  blur: leaveSuggestions,
  scroll: leaveSuggestions,
  resize: leaveSuggestions,
  pagehide: leaveSuggestions,
})
listenToPerson({
  pointerdown: reportMouse,
  pointermove(event) {
    reportArrival(event)
    reportMouse(event)
  },
  pointerup: reportMouse,
  pointercancel(event) {
    noteFingerTaken(event)
    reportMouse(event)
  },
  touchstart: reportTouch,
  touchmove: reportTouch,
  touchend: reportTouch,
  touchcancel: reportTouch,
  wheel(event) {
    noteZoomWheel(event)
    reportWheel(event)
  },
  scroll(event) {
    noteScroll(event)
    noteScrolled(event)
  },
  keydown: noteEditByKey,
  beforeinput: noteEdit,
  paste: noteEdit,
  cut: noteEdit,
  drop: noteEdit,
  input: reportEdit,
  submit: reportSent,
  reset: reportSent,
  formdata: reportFormText,
  focus: noteKeyboard,
  blur: reportFormText,
  pageshow(event) {
    reportFormText(event)
    notePageShown(event)
  },
  pagehide: reportFormText,
  beforeunload(event) {
    lookWhenLeft()
    reportLeaving(event)
    reportLastState()
  },
})
// Nobody wants to have a form filled in for them twice.
listenToAgent({ beforeinput: noteEdit, input: reportEdit, submit: reportSent, reset: reportSent })
listenToPerson({
  pointerdown: reportPress,
  pointerup: reportPress,
  keydown: reportKeyPress,
  click: reportClick,
  auxclick: reportClick,
})
listenToPerson({ pointerdown: tellAgain, keydown: tellAgain })
listenToPerson({
  pointerdown: noteFieldsBefore,
  // Of several keys, the last one may pick what the others have looked for.
  keydown(event) {
    noteFieldsBefore(event)
    noteActed()
  },
  pointerup: noteActed,
  pointercancel: noteActed,
  keyup: noteActed,
  click(event) {
    noteLeavingPlaces(event)
    noteFieldsBefore(event)
    noteActed()
  },
  // Pages take files to a field of theirs.
  drop(event) {
    noteFieldsBefore(event)
    noteActed()
  },
})
listenToPerson({ click: tellActBeside })
// Before what the page would do with it, and before it counts as the person's work there.
listenToPerson({ drop: takeDropped }, { capture: true })
listenToPerson({ dragover: offerToBrowser }, {})
listenToPerson({
  pointerdown: noteMarked,
  pointerup: noteWorkByFinger,
  click: noteWorkByClick,
  keydown: noteWorkByKey,
  drop: noteWorkByDrop,
})
listenToPerson({ click: noteGesture, keydown: noteGesture, pointerup: noteGesture, touchend: noteGesture })
listenToPerson({ input: noteSessionUse, click: noteSessionUse, keydown: noteSessionUse })
listenToPerson({ input: noteSecret, click: reportSignIn, keydown: reportSignIn })
listenToPerson({ click: lookForServiceWorker, keydown: lookForServiceWorker })
listenToPerson({
  pointerdown: noteReadingPlace,
  wheel: noteReadingPlace,
  scrollend: noteReadingPlace,
  click: noteReadingPlaceAfter,
  resize() {
    keepReadingPlace()
    noteHeight()
  },
})
listenToPerson({ touchstart: reportPinch, touchmove: reportPinch, touchend: reportPinch })
listenToPerson({
  touchstart: reportTwoFingerPull,
  touchmove: reportTwoFingerPull,
  touchend: reportTwoFingerPull,
  touchcancel: reportTwoFingerPull,
})
listenToPerson({ touchend: reportMarkedByFinger, touchcancel: reportMarkedByFinger })
listenToPerson({ keydown: reportZoomKey })
listenToPerson({ keydown: reportKey, keyup: noteKeyUp }, { capture: true })
listenToPerson({ focusin: noteMediaWithKeyboard, blur: noteKeyboardLost })
listenToPerson({
  change: delayTypedTime,
  keydown: noteTypedTime,
  pointerdown: noteChosenTime,
  blur: tellTypedTime,
})
listenToPerson({ mousedown: noteOpenList, keydown: noteOpenList, click: noteOpenList })
listenToPerson({ pointerover: askForSight, pointerdown: askForSight, focusin: askForSight })
listenToPerson({ pointerdown: noteListAtPress, mousedown: openListInPlace, keydown: openListInPlace })
listenToPerson({ click: placeCalendar, keydown: placeCalendar, keypress: placeCalendar })
listenToPerson({
  focus: noteKeyboardCome,
  blur: reportKeyboardLost,
  pointerdown: noteActInFrame,
  // The engine brings the keyboard to what has been pressed only then.
  click: noteActInFrame,
  keydown: noteActInFrame,
})
listenToPerson({ contextmenu: noteContextMenu, pointerdown: noteMarkedBefore }, { capture: true })
listenToPerson({ contextmenu: reportContextMenu, dragstart: preferMenuToDrag }, {})
navigation.addEventListener('navigate', dropLongSteps)
navigation.addEventListener('navigate', stopExternalLinks)
navigation.addEventListener('navigate', handOverDocument)
navigation.addEventListener('navigate', reportNavigation)
navigation.addEventListener('navigate', noteDestination)
document.addEventListener('fullscreenchange', reportFullscreen)
visualViewport?.addEventListener('scroll', noteScrolled)
onWrittenInFrame((frame, isDone) => {
  noteWritten(frame, isDone)
  setTimeout(noteTyped)
})
onActedBeside(() => {
  keepFieldsBefore()
  noteActed()
})
followHead()
fitPlainText()
playOnAfterFreezing()
watchForKeptKeys()

/**
 * Some editors do by themselves what a key asks for, or already put in a place for what is about to be pasted. Not with any
 * key: where nothing was written, the page may show another text next, which would then count as the person's.
 */
function noteEditByKey(event: KeyboardEvent): void {
  const [target] = event.composedPath()
  if (target instanceof HTMLElement && target.isContentEditable && isForText(event)) noteEdit(event)
}

/** Many editors enter by themselves what is typed, pasted or dropped, and no `input` tells of it. */
function noteEdit(event: Event): void {
  if (tellPageAround(event)) return
  reportFormText(event)
  setTimeout(noteTyped)
}

function reportEdit(event: Event): void {
  if (event.type === 'input' && tellPageAround(event)) return
  reportFormText(event)
  noteTyped()
}

function reportSent(event: Event): void {
  reportEdit(event)
  forgetFieldsBefore()
}
