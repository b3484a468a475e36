import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const browserImport: Texts['browserImport'] = {
  onboardingTitle: 'Bring your browsing with you',
  onboardingDescription:
    'Choose a browser profile or an exported file to bring your bookmarks, history and passwords into Vexlan.',
  chooseDataTitle: 'Choose data to import',
  chooseDataDescription: ({ browserName }: { browserName: Argument }) =>
    `Select the data to import from ${browserName}.`,
  defaultProfile: 'Default profile',
  skip: 'Skip for now',
  exportFiles: 'Exported files',
  fromBrowser: 'From a browser',
  title: 'Import browser data',
  description:
    'Bring bookmarks, browsing history and passwords into Vexlan. Choose a browser profile or an exported file.',
  source: 'Import from',
  chooseFile: 'Choose file',
  chooseFolder: 'Choose folder',
  accessRequired: 'Choose this browser’s data folder to allow access.',
  chooseBrowserFolder: ({ browserName }: { browserName: Argument }) =>
    `Choose the data folder for ${browserName} shown in the folder picker.`,
  directoryUnreadable:
    'This folder is still unavailable. Choose the browser’s data folder to allow access, or use an exported file.',
  keyUnavailable:
    'This browser’s encrypted data could not be unlocked. Allow access to its Safe Storage key in macOS Keychain, then try again.',
  decryptionFailed:
    'This browser’s storage key could not decrypt the data. Import an exported bookmarks file or passwords CSV instead.',
  chooseOther: 'Choose another source',
  loadingSources: 'Looking for import sources…',
  bookmarks: 'Bookmarks',
  history: 'Browsing history',
  passwords: 'Passwords',
  noSources: 'No import sources found',
  start: 'Start import',
  importing: 'Importing…',
  retry: 'Retry',
  closeSource: 'Close the source browser and try again.',
  completed: ({
    bookmarkCount,
    historyCount,
    passwordCount,
  }: {
    bookmarkCount: Argument
    historyCount: Argument
    passwordCount: Argument
  }) =>
    `Added ${bookmarkCount} bookmark items, ${historyCount} history entries and ${passwordCount} passwords.`,
  keepExisting:
    'Existing entries, edits and deletions are kept. Imported data uses Vexlan’s existing storage and sync settings.',
}
