import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const releaseNotes: Texts['releaseNotes'] = {
  currentTab: 'Current',
  historyTab: 'History',
  currentBadge: 'Current',
  backToCurrent: 'Back to current version',
  cumulativeHistory: ({ count }: { count: Argument }) =>
    `View cumulative updates and full history (${count} versions)`,
  cumulativeRange: ({
    fromVersion,
    toVersion,
    count,
  }: {
    count: Argument
    fromVersion: Argument
    toVersion: Argument
  }) => `View updates from v${fromVersion} to v${toVersion} (${count} versions)`,
  upgradeGroup: ({ fromVersion, toVersion }: { fromVersion: Argument; toVersion: Argument }) =>
    `Updates in this upgrade (v${fromVersion} → v${toVersion})`,
  earlierHistory: 'Earlier versions',
  availableTitle: 'What’s new in Vexlan',
  updateNow: 'Update Now',
  updateOnWebsite: 'Download on Website',
  notNow: 'Not now',
  allChanges: 'View all changes',
  backToHighlights: 'Back to highlights',
  details: 'Version details',
  update: 'Update',
  dismiss: 'Dismiss',
  suppress: "Don't show this version again",
  actionFailed: "Couldn't complete the action. Please try again.",
  checkOnline: 'Check for new releases',
  newVersion: ({ version }: { version: Argument }) => `New version available: v${version}`,
  noNewVersion: 'No newer release than your installed version was found.',
  skip: 'Skip this version',
  title: "What's new",
  empty: 'No release notes are available for this version yet.',
  loadFailed: "Couldn't load release notes. Please try again.",
}
