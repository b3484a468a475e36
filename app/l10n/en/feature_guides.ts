import type { Texts } from '../zh.ts'

export const featureGuides: Texts['featureGuides'] = {
  chatProviderSetup: {
    title: 'Add an AI provider',
    description: 'Open the model menu, choose Add provider, then enter connection details and select models.',
  },
  common: {
    kContinue: 'Continue',
    later: 'Later',
  },
  browserMenu: {
    title: 'Open the Options Menu',
    description: 'Tap … to share a page, save bookmarks, view downloads or open Settings.',
  },
  quickQa: {
    title: 'Quick Q&A',
    description: 'Tap here to ask AI about a webpage, or swipe down with two fingers to open a conversation.',
  },
  browserGestures: {
    title: 'Browse with gestures',
    description:
      'Swipe left or right on the address bar to switch between nearby tabs. Swipe up to open the tab overview and choose an open page.',
  },
}
