import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const userScripts: Texts['browser']['userScripts'] = {
  title: 'Userscripts',
  newScript: 'New userscript',
  add: 'Add script',
  editor: 'Write a script',
  link: 'Import from link',
  greasyFork: 'Browse Greasy Fork',
  file: 'Import from device',
  search: 'Search scripts',
  empty: 'No userscripts yet',
  edit: 'Edit',
  checkUpdates: 'Check for updates',
  updated: ({ count }: { count: Argument }) => `Updated ${count} scripts.`,
  checkingUpdates: 'Checking for updates…',
  updateFailed: ({ count }: { count: Argument }) => `Could not check ${count} scripts.`,
  noUpdatesAvailable: 'No scripts can be updated online.',
  upToDate: 'Already up to date.',
  delete: 'Delete',
  deleteTitle: ({ name }: { name: Argument }) => `Delete ${name}?`,
  cancel: 'Cancel',
  close: 'Close',
  continueLabel: 'Continue',
  install: 'Install',
  save: 'Save',
  source: 'Script source',
  invalidUrl: 'Enter a valid script link.',
  operationFailed: ({ error }: { error: Argument }) => `Script operation failed: ${error}`,
  operationInterrupted: 'Script operation was interrupted.',
  syncNow: 'Sync now',
  editAndFix: 'Edit & fix',
  diagnosticDetailsCount: ({ count }: { count: Argument }) => `View details (${count})`,
  diagnosticCopyDetails: 'Copy diagnostics',
  diagnosticCopied: 'Copied',
  diagnosticDraftSummary: 'Unpublished draft is not injected into pages yet. Edit and save to publish.',
  diagnosticPendingRemoteSummary: 'Remote script source is not cached locally yet. Sync now to download it.',
  diagnosticPendingAssetsSummary:
    'Script dependencies (@require / @resource) are not fully cached. Sync now to fetch them.',
  diagnosticInvalidMetadataSummary:
    'Script header or configuration is invalid. Injection was skipped safely.',
  diagnosticInvalidAssetsCacheSummary: 'Script dependency cache is invalid. Injection was skipped safely.',
  diagnosticErrorSummary: 'Script validation failed. Injection was skipped safely.',
  diagnosticHasDraftSummary: 'Unpublished draft edits exist. Pages still run the last published version.',
  diagnosticRuntimeErrorSummary: 'Failed to run on the current page. Other scripts remain unaffected.',
  diagnosticRuntimeAndCatalogSummary: ({
    runtimeSummary,
    catalogSummary,
  }: {
    catalogSummary: Argument
    runtimeSummary: Argument
  }) => `${runtimeSummary} · ${catalogSummary}`,
  diagnosticStageCatalog: 'Catalog check',
  diagnosticStageDraft: 'Unpublished draft',
  diagnosticStageAssets: 'Offline assets',
  diagnosticStageRemote: 'Remote fetch',
  diagnosticStageRuntime: ({ injectionTime }: { injectionTime: Argument }) =>
    `Page runtime (${injectionTime})`,
  diagnosticCopyTemplate: ({
    name,
    version,
    id,
    healthStatus,
    system,
    entries,
  }: {
    entries: Argument
    healthStatus: Argument
    id: Argument
    name: Argument
    system: Argument
    version: Argument
  }) => `Userscript: ${name}
Version: ${version}
ID: ${id}
Health status: ${healthStatus}
System: ${system}

${entries}`,
  diagnosticEntryTemplate: ({
    stage,
    code,
    summary,
    detail,
  }: {
    code: Argument
    detail: Argument
    stage: Argument
    summary: Argument
  }) => `Stage: ${stage}
Code: [${code}]
Summary: ${summary}
Detail: ${detail}`,
}
