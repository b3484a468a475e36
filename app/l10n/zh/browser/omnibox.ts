import type { Argument } from '../../forms.ts'

export const omnibox = {
  loading: '正在获取建议',
  loadFailed: '获取建议失败',
  startTyping: '开始输入以查看建议',
  empty: '没有匹配建议',
  searchWithEngine: ({ engine }: { engine: Argument }) => `使用 ${engine} 搜索`,
  suggestionsTitle: ({ engine }: { engine: Argument }) => `${engine} 建议`,
  searchSuggestions: '搜索建议',
  localResults: '本地结果',
  openedTab: '已打开的标签页',
  savedBookmark: '已加入书签',
  visitedJustNow: '刚刚访问',
  visitedSecondsAgo: ({ count }: { count: Argument }) => `${count} 秒前访问`,
  visitedMinutesAgo: ({ count }: { count: Argument }) => `${count} 分钟前访问`,
  visitedHoursAgo: ({ count }: { count: Argument }) => `${count} 小时前访问`,
  visitedDaysAgo: ({ count }: { count: Argument }) => `${count} 天前访问`,
  fillSuggestion: '填入建议',
  defaultSearchEngineMissing: '默认搜索引擎尚未配置',
  source: {
    completion: '补全',
    search: '搜索',
    site: '站点',
    history: '历史',
    bookmark: '书签',
    openTab: '标签页',
  },
}
