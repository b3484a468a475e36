import type { Argument } from '../forms.ts'

export const learningCollection = {
  title: '收集学习资料',
  loadFailed: ({ error }: { error: Argument }) => `学习资料加载失败：${error}`,
  untitledNotebook: '未命名笔记本',
  addSourceFailed: '添加来源失败',
  addSourceConflict: '该网页已添加到此笔记本，无需重复添加',
  addSourceSuccess: '已成功加入笔记本',
  sourcesTitle: '已添加的来源',
  removeSourceFailed: '移除来源失败',
  generationRequestFailed: '生成请求失败',
  addCurrentPageFirst: '先添加当前页面',
  refreshSourcesFailed: ({ error }: { error: Argument }) => `学习资料刷新失败：${error}`,
  refreshNotebookFailed: ({ error }: { error: Argument }) => `笔记本状态刷新失败：${error}`,
  refreshingNotebook: '正在刷新笔记本状态',
  refreshingSources: '正在刷新学习资料',
  noSources: '还没有收集来源',
  sourceCount: ({ count }: { count: Argument }) => `已添加 ${count} 个来源`,
  currentPage: '当前页面',
  extractingPage: '正在提取页面文本…',
  addPageDescription: '把当前网页加入这个笔记本',
  addCurrentPage: '添加当前页面',
}
