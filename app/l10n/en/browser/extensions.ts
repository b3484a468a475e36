import { plural } from '../../en/plural.ts'
import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const extensions: Texts['browser']['extensions'] = {
  fetchingInstallPackage: 'Fetching package…',
  verifyingAndInstalling: 'Verifying and installing…',
  installDownloadProgress: ({ percent, size }: { percent: Argument; size: Argument }) =>
    `Downloading · ${percent}% · ${size}`,
  installDownloadSize: ({ size }: { size: Argument }) => `Downloading · ${size}`,
  installedAndEnabled: 'Installed and enabled',
  installStoreUnavailable: 'Store unavailable',
  viewInstall: 'View',
  additionalInstalls: ({ count }: { count: number }) =>
    plural(count, {
      one: `${count} more extension installing`,
      other: `${count} more extensions installing`,
    }),
  librarySummary: ({ extensions, devices }: { devices: Argument; extensions: Argument }) =>
    `${extensions} · ${devices}`,
  libraryExtensionCount: ({ count }: { count: number }) =>
    plural(count, { one: `${count} extension`, other: `${count} extensions` }),
  libraryDeviceCount: ({ count }: { count: number }) =>
    plural(count, { one: `${count} device`, other: `${count} devices` }),
  otherLibraryExtensions: ({ count }: { count: Argument }) => `Other extensions (${count})`,
  permissionItems: ({ count }: { count: number }) =>
    plural(count, { one: `${count} item`, other: `${count} items` }),
  executionDetailsCount: ({ count }: { count: Argument }) => `View details (${count})`,
  executionFailed: 'Needs attention',
  executionDegraded: 'Limited support',
  executionFailedDescription: 'The extension did not start successfully.',
  executionDegradedDescription: 'Some features have limited support on this device.',
  executionUnsupportedDescription: 'This device lacks features the extension requires.',
  executionCopyDetails: 'Copy diagnostics',
  restorePermission: 'Permission needed',
  restoreInterrupted: 'Restore interrupted',
  restoreDownloadFailed: 'Download failed',
  restoreInstallFailed: 'Installation failed',
  missingFilter: 'Available',
  historyFilter: 'History',
  activeStatus: 'Active',
  discover: 'Discover',
  browseExtensions: 'Browse extensions',
  localPackageOnly: 'Local file only',
  firefoxOnly: 'Firefox extension',
  downloadingCompact: 'Downloading…',
  downloadingPercent: ({ percent }: { percent: Argument }) => `Downloading ${percent}%…`,
  installingCompact: 'Installing…',
  deviceTab: 'This Device',
  cloudTab: 'Library',
  attentionCount: ({
    installedCount,
    attentionCount,
  }: {
    attentionCount: Argument
    installedCount: Argument
  }) => `${installedCount} installed · ${attentionCount} need attention`,
  pendingCount: ({ count }: { count: Argument }) =>
    `${count} cloud extensions need attention on this device.`,
  pendingSection: 'Restore attempts',
  devicesSection: 'Other devices',
  librarySection: 'Account library',
  installedLabel: 'Installed',
  get: 'Get',
  reinstall: 'Reinstall',
  retryAll: 'Retry all',
  viewLibrary: 'View',
  localPackageSource: 'Local import',
  engineRequired: ({ engine }: { engine: Argument }) => `Engine: ${engine}`,
  accountUnavailable: 'Unlock cloud sync to view and restore your extension library.',
  cloudEnable: 'Enable Cloud Sync',
  cloudEmpty: 'Your extension library is empty.',
  addTitle: 'Add Extension',
  importPackage: 'Import a package',
  openStorePage: 'Open store listing',
  searchStore: ({ store }: { store: Argument }) => `Search ${store}`,
  permissionsTitle: 'Permissions',
  installedOn: 'Also installed on',
  removeDevice: 'Remove from this device',
  removeEverywhere: 'Uninstall from all devices',
  removeEverywhereDescription: ({ name }: { name: Argument }) =>
    `Devices will uninstall ${name} as they sync. The account library will keep its installation history.`,
  title: 'Extensions',
  search: 'Search extensions',
  filterAll: 'All',
  filterEnabled: 'Enabled',
  filterDisabled: 'Disabled',
  installedCount: ({ count }: { count: number }) =>
    plural(count, { one: `${count} extension installed`, other: `${count} extensions installed` }),
  noResults: 'No matching extensions',
  more: 'More',
  install: 'Install',
  packageFile: 'Extension package',
  empty: 'No extensions are installed.',
  unavailable: 'Installing extensions is not supported on this device.',
  loadFailed: ({ error }: { error: Argument }) => `Could not load extensions: ${error}`,
  retry: 'Retry',
  runtime: ({ engine }: { engine: Argument }) => `Extension support: ${engine}`,
  runtimeVersion: ({ version }: { version: Argument }) => `Extension interface version: ${version}`,
  version: ({ version }: { version: Argument }) => `Version ${version}`,
  executionVerified: 'Fully working',
  executionUnsupported: 'Unsupported',
  executionDetails: 'View details',
  executionDetailsClose: 'Hide details',
  executionTechnicalDetails: 'Technical details',
  executionDiagnosticDetails: ({
    name,
    version,
    id,
    system,
    location,
    code,
    relatedApi,
    runtimeError,
  }: {
    code: Argument
    id: Argument
    location: Argument
    name: Argument
    relatedApi: Argument
    runtimeError: Argument
    system: Argument
    version: Argument
  }) => `Extension: ${name}
Version: ${version}
ID: ${id}
System: ${system}
Location: ${location}
Error code: [${code}]
Related API: ${relatedApi}
Original error: ${runtimeError}`,
  executionBackgroundCompatibility:
    'This extension runs in compatibility mode. Some background features may be limited by the system.',
  executionExternalMessaging: 'Other extensions and external web pages cannot invoke this extension yet.',
  executionPageStyles: 'Some page styles from this extension cannot be applied yet.',
  executionClipboardAccess:
    'Background clipboard access needs system authorization and may require a manual action.',
  executionEmbeddedPageAccess:
    'Some embedded pages restrict extension access, so related features may not work.',
  executionBackgroundDocument: 'Some background features required by this extension are not available yet.',
  executionCookieAccess: 'Some website sign-in or cookie management features are not available yet.',
  executionRulesSkipped: ({ count }: { count: Argument }) =>
    `${count} filtering rules are not active yet. Other rules will keep working.`,
  executionLoadFailure: 'The extension could not load. Try enabling it again.',
  executionStartupFailure: 'The extension could not start and is currently unavailable.',
  executionPopupFailure: 'The extension panel could not open. Please try again.',
  executionMessageFailure: 'The extension could not communicate. Some actions may not complete.',
  executionScriptFailure: 'The extension could not run on this page.',
  executionDownloadFailure: "The extension's download could not complete.",
  executionFilterFailure: 'Some filtering rules could not be enabled. Other rules will keep working.',
  executionApiFailure:
    'A feature required by this extension is not available yet. Some actions may not work.',
  executionStageInstallation: 'Installation',
  executionStageBackground: 'Background',
  executionStagePopup: 'Popup',
  executionStageMessaging: 'Messaging',
  executionStageScripting: 'Page scripts',
  executionStageDownloads: 'Downloads',
  executionStageFiltering: 'Filtering',
  executionStageApi: 'Extension API',
  privateBrowsing: 'Allow in Private Browsing',
  uninstall: 'Uninstall',
  uninstallTitle: ({ name }: { name: Argument }) => `Uninstall ${name}?`,
  uninstallDescription: 'The extension and its local data will be removed.',
  cancel: 'Cancel',
  permissionTitle: ({ name }: { name: Argument }) => `Allow ${name}?`,
  updatePermissionTitle: ({ name }: { name: Argument }) => `Allow new access for ${name}?`,
  permissionDescription: 'This extension requests access to:',
  noPermissions: 'This extension does not request additional access.',
  deny: 'Deny',
  allow: 'Allow',
  webStoreUnavailable: 'This device cannot install extensions from this store. Try another store.',
  webStoreInstalling: 'Installing extension…',
  webStoreInstalled: ({ name }: { name: Argument }) => `Installed ${name}`,
  operationFailed: ({ error }: { error: Argument }) => `Extension operation failed: ${error}`,
}
