import type { Argument } from '../forms.ts'

export const releaseNotes = {
  currentTab: '当前版本',
  historyTab: '历史记录',
  currentBadge: '当前',
  backToCurrent: '返回当前版本',
  cumulativeHistory: ({ count }: { count: Argument }) => `查看累计更新与完整历史（共 ${count} 个版本）`,
  cumulativeRange: ({
    fromVersion,
    toVersion,
    count,
  }: {
    count: Argument
    fromVersion: Argument
    toVersion: Argument
  }) => `查看 v${fromVersion} 至 v${toVersion} 累计更新（共 ${count} 项版本更新）`,
  upgradeGroup: ({ fromVersion, toVersion }: { fromVersion: Argument; toVersion: Argument }) =>
    `本次升级累计更新（v${fromVersion} → v${toVersion}）`,
  earlierHistory: '更早历史版本',
  availableTitle: '发现新版本',
  updateNow: '立即更新体验',
  updateOnWebsite: '前往官网下载更新',
  notNow: '暂不更新',
  allChanges: '查看完整更新内容',
  backToHighlights: '返回更新亮点',
  details: '版本详情',
  update: '更新',
  dismiss: '关闭',
  suppress: '本版本不再提示',
  actionFailed: '操作失败，请重试。',
  checkOnline: '联网检查新版本',
  newVersion: ({ version }: { version: Argument }) => `发现新版本 v${version}`,
  noNewVersion: '暂未发现比当前安装版本更新的版本。',
  skip: '跳过此版本',
  title: '更新内容',
  empty: '此版本暂无更新说明。',
  loadFailed: '无法加载更新说明，请重试。',
}
