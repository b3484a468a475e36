import type { Argument } from '../../forms.ts'

export const plugins = {
  title: '插件管理',
  searchPlaceholder: '搜索插件',
  listSection: '网页插件',
  loadFailed: ({ error }: { error: Argument }) => `插件信息加载失败：${error}`,
  loading: '正在加载插件配置…',
  empty: '暂无插件',
  missingSummary: '暂无说明',
  uncategorized: '未分类',
  missingScope: '未指定适用网站',
  settings: '设置',
  gallery: '图库',
  settingsTitle: ({ name }: { name: Argument }) => `${name} 设置`,
  loadingSavedConfig: '正在读取已保存配置…',
  galleryTitle: ({ name }: { name: Argument }) => `${name} 图库`,
  operationFailedTitle: '插件操作失败',
  enabledUpdateFailed: '插件启用状态保存失败。',
  scriptReloadFailed: '插件脚本重新加载失败。',
  configLoadFailed: '插件配置读取失败。',
  configSaveFailed: '插件配置保存失败。',
  health: {
    healthy: '运行正常',
    configurable: '可配置',
    muted: '默认关闭',
  },
}
