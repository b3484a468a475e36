import type { Argument } from '../../forms.ts'

export const userScripts = {
  title: '用户脚本',
  newScript: '新的用户脚本',
  add: '添加脚本',
  editor: '编写脚本',
  link: '通过链接导入',
  greasyFork: '通过 Greasy Fork',
  file: '从设备导入',
  search: '搜索脚本',
  empty: '暂无用户脚本',
  edit: '编辑',
  checkUpdates: '检查更新',
  updated: ({ count }: { count: Argument }) => `已更新 ${count} 个脚本。`,
  checkingUpdates: '正在检查更新…',
  updateFailed: ({ count }: { count: Argument }) => `${count} 个脚本检查失败。`,
  noUpdatesAvailable: '没有可在线更新的脚本。',
  upToDate: '已是最新版本。',
  delete: '删除',
  deleteTitle: ({ name }: { name: Argument }) => `删除 ${name}？`,
  cancel: '取消',
  close: '关闭',
  continueLabel: '继续',
  install: '安装',
  save: '保存',
  source: '脚本源码',
  invalidUrl: '请输入有效的脚本链接。',
  operationFailed: ({ error }: { error: Argument }) => `脚本操作失败：${error}`,
  operationInterrupted: '脚本操作已中断。',
  syncNow: '立即同步',
  editAndFix: '编辑修复',
  diagnosticDetailsCount: ({ count }: { count: Argument }) => `查看详情（${count}）`,
  diagnosticCopyDetails: '复制诊断',
  diagnosticCopied: '已复制',
  diagnosticDraftSummary: '存在未发布草稿，暂未注入网页，请编辑并发布。',
  diagnosticPendingRemoteSummary: '远程脚本源码尚未缓存到本地，请点击立即同步拉取。',
  diagnosticPendingAssetsSummary: '脚本依赖（@require / @resource）尚未缓存完整，请点击立即同步补齐。',
  diagnosticInvalidMetadataSummary: '脚本头部或配置校验失败，已安全隔离跳过注入。',
  diagnosticInvalidAssetsCacheSummary: '脚本依赖缓存校验异常，已安全隔离跳过注入。',
  diagnosticErrorSummary: '脚本校验异常，已安全隔离跳过注入。',
  diagnosticHasDraftSummary: '存在未发布的草稿修改，当前仍运行上次已发布版本。',
  diagnosticRuntimeErrorSummary: '当前网页运行出错，其他脚本未受影响。',
  diagnosticRuntimeAndCatalogSummary: ({
    runtimeSummary,
    catalogSummary,
  }: {
    catalogSummary: Argument
    runtimeSummary: Argument
  }) => `${runtimeSummary} · ${catalogSummary}`,
  diagnosticStageCatalog: '目录校验',
  diagnosticStageDraft: '未发布草稿',
  diagnosticStageAssets: '离线依赖',
  diagnosticStageRemote: '远程拉取',
  diagnosticStageRuntime: ({ injectionTime }: { injectionTime: Argument }) => `网页运行（${injectionTime}）`,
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
  }) => `用户脚本：${name}
版本：${version}
标识：${id}
健康状态：${healthStatus}
系统：${system}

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
  }) => `阶段：${stage}
诊断码：[${code}]
说明：${summary}
详情：${detail}`,
}
