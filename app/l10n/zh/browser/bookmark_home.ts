import type { Argument } from '../../forms.ts'

export const bookmarkHome = {
  startPage: '起始页',
  customizeStartPage: '自定义起始页',
  editStartPage: '编辑',
  startPageDescription: '选择喜欢的背景，自由安排新标签页中显示的内容。',
  backgroundImage: '背景图片',
  chooseImage: '选择图片',
  reorderSections: '拖动调整顺序',
  wallpapers: ['晨曦', '海浪', '森林', '蔷薇', '暮色', '沙丘', '碧湾', '蜜桃', '陶土'],
  favorites: '个人收藏',
  deviceTabs: '云端标签页',
  searchDeviceTabs: '搜索设备、标题或网址',
  emptyDeviceTabsSearch: '没有找到匹配的云端标签页。',
  showAllDeviceTabs: ({ count }: { count: Argument }) => `显示全部（${count}）`,
  deviceTabsUpdatedAt: ({ count, time }: { count: number; time: Argument }) => `${count} 个标签页 · ${time}`,
  deviceTime: {
    justNow: '刚刚',
    minutesAgo: ({ minutes }: { minutes: Argument }) => `${minutes} 分钟前`,
    hoursAgo: ({ hours }: { hours: Argument }) => `${hours} 小时前`,
    morning: '上午',
    afternoon: '下午',
    lastWeek: '上周',
    earlier: '更早',
  },
  emptyDeviceTabs: '其他设备暂无打开的标签页。',
  tabFromDevice: ({ deviceName }: { deviceName: Argument }) => `来自 ${deviceName}`,
  deviceTabsLoadFailed: ({ error }: { error: Argument }) => `云端标签页加载失败：${error}`,
  deviceTabsUnavailable: '暂时无法加载其他设备的标签页。',
  retryDeviceTabs: '重试',
  showMore: '显示更多',
  favoritesLoadFailed: '收藏加载失败，请稍后重试。',
  emptyFavorites: '还没有收藏的页面，先去浏览一个你想保存的网站。',
  learningList: '学习列表',
  showAll: '全部显示',
  collapse: '收起',
  emptyNotebooks: '暂无学习笔记本。',
  refreshingLearningList: '正在刷新学习列表',
  refreshLearningListFailed: ({ error }: { error: Argument }) => `学习列表刷新失败：${error}`,
  loadLearningListFailed: ({ error }: { error: Argument }) => `学习列表加载失败：${error}`,
  privacyReport: '隐私报告',
  privacyBlockedTrackers: ({ days, count }: { count: Argument; days: Argument }) =>
    `过去 ${days} 天内，Vexlan 阻止了 ${count} 个跟踪器`,
  privacyUnavailable: '暂时无法显示拦截统计',
  privacyLoading: '正在加载隐私报告…',
  sourceCount: ({ count }: { count: Argument }) => `${count} 个来源`,
  notebookStatus: {
    collecting: ({ sourceCount }: { sourceCount: Argument }) => `有 ${sourceCount} 待处理`,
    roadmapFailed: ({ sourceCount }: { sourceCount: Argument }) => `路线图生成失败 · ${sourceCount}`,
    ready: ({
      completed,
      total,
      sourceCount,
    }: {
      completed: Argument
      sourceCount: Argument
      total: Argument
    }) => `${completed}/${total} 单元 · ${sourceCount}`,
    archived: ({ sourceCount }: { sourceCount: Argument }) => `已归档 · ${sourceCount}`,
    deleted: ({ sourceCount }: { sourceCount: Argument }) => `已删除 · ${sourceCount}`,
  },
}
