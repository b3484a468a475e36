import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const cloudSync: Texts['browser']['cloudSync'] = {
  deviceOperationFailed: 'Unable to update devices. Please try again.',
  localDeviceName: 'This device’s name',
  syncedDevices: 'Synced devices',
  thisDevice: 'This device',
  automaticDeviceName: 'Use system name',
  removeDevice: 'Remove device',
  removeDeviceTitle: ({ name }) => `Remove “${name}”?`,
  removeDeviceMessage: 'That device is signed out and stops syncing. What is stored on it stays there.',
  renameDevice: 'Rename device',
  title: 'Cloud Sync',
  multiDeviceNeutralHint:
    'Encrypted sync across mobile devices, Desktop coming soon · Learn more on our website',
  multiDeviceExplicitHint: 'Synced across iOS, HarmonyOS & Android, Desktop coming soon · Official website',
  storageUsed: 'Cloud storage',
  storageUnavailable: 'Temporarily unavailable',
  storageLoading: 'Loading…',
  domains: {
    bookmarks: 'Bookmarks',
    settings: 'Settings',
    passwords: 'Passwords',
    history: 'Browsing history',
    tabs: 'Tabs',
    extensions: 'Extensions and scripts',
    aiThreads: 'AI conversations',
    aiImages: 'AI conversation images',
    disableTitle: ({ name }: { name: Argument }) => `Turn off sync for ${name}`,
    disableDetail:
      "Choose what to do with this category's cloud data. Data on this device remains available.",
    basicGroup: 'Basic browsing data',
    advancedGroup: 'Advanced and AI data',
    disabledUsage: ({ size }: { size: Argument }) => `Off · ${size} in the cloud`,
    clearAction: 'Clear cloud data',
    clearTitle: ({ name }: { name: Argument }) => `Clear cloud data for ${name}`,
    clearCloudDataWithSize: ({ size }: { size: Argument }) =>
      `Turn off sync and clear ${size} from the cloud`,
    keepCloudData: 'Turn off sync and keep cloud data',
    clearCloudData: 'Clear cloud data',
  },
  errors: {
    completePinFlow: ({ flow }: { flow: Argument }) => `Please complete the sync PIN ${flow} first.`,
    signInToEnable: 'Sign in to enable cloud sync.',
    signInToSetupVault: 'Sign in before setting a sync PIN.',
    signInToUnlockVault: 'Sign in before entering your sync PIN.',
    signInToChangeVault: 'Sign in before changing your sync PIN.',
    runnerUnavailable: 'Cloud sync is unavailable. Try again later.',
    pinMustBeSixDigits: 'Your sync PIN must have 6 digits.',
    signInAndEnableBeforeChangePin: 'Sign in and enable cloud sync before changing your sync PIN.',
    enableBeforeChangePin: 'Enable cloud sync before changing your sync PIN.',
    signInToSync: 'Sign in to start syncing.',
  },
  status: {
    syncingProgress: ({ percent }: { percent: Argument }) => `Syncing · about ${percent}%`,
    off: 'Off',
    signedOut: 'Signed Out',
    pendingUnlock: 'Locked',
    settingUp: 'Setting up...',
    syncing: 'Syncing...',
    synced: 'Synced',
    failed: 'Failed',
  },
  description: {
    checkingVault: 'Checking your sync PIN.',
    noPin: 'Set a 6-digit PIN when enabling cloud sync for the first time.',
    lastSyncedAt: ({ time }: { time: Argument }) => `Last synced ${time}`,
    signedOut: 'Sign in to enable encrypted cloud sync.',
    off: 'Enable sync to share bookmarks, tabs and history across devices.',
    pendingUnlock: 'Enter your 6-digit sync PIN to continue syncing.',
    settingUp: 'Setting up cloud sync...',
    syncing: 'Syncing your data...',
    synced: 'All data is up to date.',
    failed: 'Sync failed. Try again.',
  },
  progress: {
    pushingBatches: ({
      completed,
      total,
      percent,
    }: {
      completed: Argument
      percent: Argument
      total: Argument
    }) => `Uploading ${completed}/${total} (${percent}%).`,
    uploadingFrames: ({
      completed,
      total,
      percent,
    }: {
      completed: Argument
      percent: Argument
      total: Argument
    }) => `Uploading encrypted frames ${completed}/${total} · overall about ${percent}%.`,
    pulling: 'Receiving and merging updates from other devices.',
    checkpointing: 'Compacting cloud sync data.',
    finalizing: 'Finalizing synced data.',
    preparing: 'Preparing sync progress.',
  },
  pinFlow: {
    setup: 'setup',
    unlock: 'unlock',
  },
  autoSyncInterval: {
    title: 'Auto-sync interval',
    minutes: ({ minutes }: { minutes: Argument }) => `${minutes} min`,
  },
}
