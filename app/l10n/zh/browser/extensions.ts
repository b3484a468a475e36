import type { Argument } from '../../forms.ts'
import { plural } from '../../zh/plural.ts'

export const extensions = {
  fetchingInstallPackage: '正在获取安装包…',
  verifyingAndInstalling: '正在校验并安装…',
  installDownloadProgress: ({ percent, size }: { percent: Argument; size: Argument }) =>
    `下载中 · ${percent}% · ${size}`,
  installDownloadSize: ({ size }: { size: Argument }) => `下载中 · ${size}`,
  installedAndEnabled: '已安装并启用',
  installStoreUnavailable: '商店暂不可用',
  viewInstall: '查看',
  additionalInstalls: ({ count }: { count: number }) =>
    plural(count, { one: `另有 ${count} 个扩展正在安装`, other: `另有 ${count} 个扩展正在安装` }),
  librarySummary: ({ extensions, devices }: { devices: Argument; extensions: Argument }) =>
    `${extensions} · ${devices}`,
  libraryExtensionCount: ({ count }: { count: number }) =>
    plural(count, { one: `${count} 个扩展`, other: `${count} 个扩展` }),
  libraryDeviceCount: ({ count }: { count: number }) =>
    plural(count, { one: `${count} 台设备`, other: `${count} 台设备` }),
  otherLibraryExtensions: ({ count }: { count: Argument }) => `其他扩展（${count}）`,
  permissionItems: ({ count }: { count: number }) =>
    plural(count, { one: `${count} 项`, other: `${count} 项` }),
  executionDetailsCount: ({ count }: { count: Argument }) => `查看详情（${count}）`,
  executionFailed: '待处理',
  executionDegraded: '部分功能受限',
  executionFailedDescription: '扩展启动失败。',
  executionDegradedDescription: '当前设备的部分扩展功能受限。',
  executionUnsupportedDescription: '扩展依赖的部分功能在当前设备上受限。',
  executionCopyDetails: '复制诊断',
  restorePermission: '待确认权限',
  restoreInterrupted: '恢复已中断',
  restoreDownloadFailed: '下载失败',
  restoreInstallFailed: '安装失败',
  missingFilter: '可获取',
  historyFilter: '历史',
  activeStatus: '运行中',
  discover: '发现扩展',
  browseExtensions: '浏览扩展',
  localPackageOnly: '需原始安装包',
  firefoxOnly: '适用 Firefox',
  downloadingCompact: '下载中…',
  downloadingPercent: ({ percent }: { percent: Argument }) => `下载中 ${percent}%…`,
  installingCompact: '安装中…',
  deviceTab: '本机',
  cloudTab: '云端',
  attentionCount: ({
    installedCount,
    attentionCount,
  }: {
    attentionCount: Argument
    installedCount: Argument
  }) => `已安装 ${installedCount} 项 · ${attentionCount} 项待处理`,
  pendingCount: ({ count }: { count: Argument }) => `本机有 ${count} 个云端扩展待处理。`,
  pendingSection: '待恢复',
  devicesSection: '其他设备',
  librarySection: '账号库',
  installedLabel: '已安装',
  get: '获取',
  reinstall: '重装',
  retryAll: '全部重试',
  viewLibrary: '查看',
  localPackageSource: '本地导入',
  engineRequired: ({ engine }: { engine: Argument }) => `适用内核 ${engine}`,
  accountUnavailable: '开启并解锁云同步，即可查看账号扩展库并恢复扩展。',
  cloudEnable: '开启云同步',
  cloudEmpty: '账号扩展库暂无记录。',
  addTitle: '添加扩展',
  importPackage: '导入本地安装包',
  openStorePage: '打开商店页面',
  searchStore: ({ store }: { store: Argument }) => `搜索 ${store}`,
  permissionsTitle: '权限',
  installedOn: '同时安装于',
  removeDevice: '从此设备移除',
  removeEverywhere: '从所有设备卸载',
  removeEverywhereDescription: ({ name }: { name: Argument }) =>
    `各设备将在同步后卸载 ${name}，账号库会留存安装历史。`,
  title: '扩展管理',
  search: '搜索扩展',
  filterAll: '全部',
  filterEnabled: '已启用',
  filterDisabled: '未启用',
  installedCount: ({ count }: { count: number }) => `已安装 ${count} 个扩展`,
  noResults: '没有匹配的扩展',
  more: '更多',
  install: '安装',
  packageFile: '扩展安装包',
  empty: '尚未安装扩展。',
  unavailable: '此设备暂不支持安装扩展。',
  loadFailed: ({ error }: { error: Argument }) => `扩展加载失败：${error}`,
  retry: '重试',
  runtime: ({ engine }: { engine: Argument }) => `扩展支持：${engine}`,
  runtimeVersion: ({ version }: { version: Argument }) => `扩展接口版本：${version}`,
  version: ({ version }: { version: Argument }) => `版本 ${version}`,
  executionVerified: '完整运行',
  executionUnsupported: '不支持',
  executionDetails: '查看详情',
  executionDetailsClose: '收起详情',
  executionTechnicalDetails: '技术详情',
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
  }) => `扩展：${name}
版本：${version}
标识：${id}
系统：${system}
发生位置：${location}
错误码：[${code}]
相关接口：${relatedApi}
原始错误：${runtimeError}`,
  executionBackgroundCompatibility: '此扩展以兼容模式运行，部分后台功能可能受系统限制。',
  executionExternalMessaging: '暂不支持由其他扩展或外部网页调用此扩展。',
  executionPageStyles: '此扩展的部分页面样式暂时无法应用。',
  executionClipboardAccess: '后台剪贴板操作需要系统授权，并可能需要手动触发。',
  executionEmbeddedPageAccess: '部分内嵌网页限制扩展访问，相关功能可能不可用。',
  executionBackgroundDocument: '此扩展需要的部分后台功能尚未接通。',
  executionCookieAccess: '部分网站登录或 Cookie 管理功能暂时不可用。',
  executionRulesSkipped: ({ count }: { count: Argument }) =>
    `有 ${count} 条过滤规则暂未生效，其他规则会继续运行。`,
  executionLoadFailure: '扩展未能加载，请尝试重新启用。',
  executionStartupFailure: '扩展未能启动，暂时无法正常使用。',
  executionPopupFailure: '扩展面板未能打开，请重试。',
  executionMessageFailure: '扩展通信失败，部分操作可能无法完成。',
  executionScriptFailure: '扩展未能在网页上运行。',
  executionDownloadFailure: '扩展发起的下载未能完成。',
  executionFilterFailure: '部分过滤规则未能启用，其余规则会继续运行。',
  executionApiFailure: '扩展需要的功能尚未接通，部分操作暂时不可用。',
  executionStageInstallation: '安装',
  executionStageBackground: '后台',
  executionStagePopup: '弹出窗口',
  executionStageMessaging: '消息',
  executionStageScripting: '页面脚本',
  executionStageDownloads: '下载',
  executionStageFiltering: '过滤',
  executionStageApi: '扩展接口',
  privateBrowsing: '允许在无痕浏览中运行',
  uninstall: '卸载',
  uninstallTitle: ({ name }: { name: Argument }) => `卸载 ${name}？`,
  uninstallDescription: '扩展及其本地数据将被移除。',
  cancel: '取消',
  permissionTitle: ({ name }: { name: Argument }) => `允许 ${name}？`,
  updatePermissionTitle: ({ name }: { name: Argument }) => `允许 ${name} 获取新增权限？`,
  permissionDescription: '此扩展请求访问：',
  noPermissions: '此扩展未请求额外权限。',
  deny: '拒绝',
  allow: '允许',
  webStoreUnavailable: '此设备无法安装该商店的扩展，请尝试其他商店。',
  webStoreInstalling: '正在安装扩展…',
  webStoreInstalled: ({ name }: { name: Argument }) => `已安装 ${name}`,
  operationFailed: ({ error }: { error: Argument }) => `扩展操作失败：${error}`,
}
