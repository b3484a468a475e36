import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const plugins: Texts['browser']['plugins'] = {
  title: 'Plugin Manager',
  searchPlaceholder: 'Search plugins',
  listSection: 'Page Plugins',
  loadFailed: ({ error }: { error: Argument }) => `Could not load plugin details: ${error}`,
  loading: 'Loading plugins...',
  empty: 'No plugins yet',
  missingSummary: 'No description',
  uncategorized: 'Uncategorized',
  missingScope: 'No websites specified',
  settings: 'Settings',
  gallery: 'Gallery',
  settingsTitle: ({ name }: { name: Argument }) => `${name} Settings`,
  loadingSavedConfig: 'Loading settings...',
  galleryTitle: ({ name }: { name: Argument }) => `${name} gallery`,
  operationFailedTitle: 'Operation Failed',
  enabledUpdateFailed: 'Could not update plugin status.',
  scriptReloadFailed: 'Could not reload scripts.',
  configLoadFailed: 'Could not load settings.',
  configSaveFailed: 'Could not save settings.',
  health: {
    healthy: 'Healthy',
    configurable: 'Configurable',
    muted: 'Off by Default',
  },
}
