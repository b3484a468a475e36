import type { Argument } from '../forms.ts'

export const notebookList = {
  loadFailed: ({ error }: { error: Argument }) => `加载笔记本失败：${error}`,
  empty: '还没有笔记本。点击 + 创建你的第一个笔记本吧。',
  sectionTitle: '我的笔记本',
  sectionInProgress: '进行中',
  sectionArchived: '已归档',
  sourceCount: ({ count }: { count: Argument }) => `${count} 个来源`,
  statusChip: {
    ready: '可学习',
    collecting: '处理中',
    roadmapFailed: '生成失败',
    archived: '已归档',
  },
  status: {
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
