import { counted } from '../en/plural.ts'
import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const notebookList: Texts['notebookList'] = {
  loadFailed: ({ error }: { error: Argument }) => `Could not load notebooks: ${error}`,
  empty: 'Create a notebook to get started.',
  sectionTitle: 'My Notebooks',
  sectionInProgress: 'In Progress',
  sectionArchived: 'Archived',
  sourceCount: ({ count }: { count: Argument }) => counted(count, 'source'),
  statusChip: {
    ready: 'Ready',
    collecting: 'Processing',
    roadmapFailed: 'Failed',
    archived: 'Archived',
  },
  status: {
    collecting: ({ sourceCount }: { sourceCount: Argument }) => `${sourceCount} to process`,
    roadmapFailed: ({ sourceCount }: { sourceCount: Argument }) =>
      `Roadmap generation failed · ${sourceCount}`,
    ready: ({
      completed,
      total,
      sourceCount,
    }: {
      completed: Argument
      sourceCount: Argument
      total: Argument
    }) => `${completed}/${total} units · ${sourceCount}`,
    archived: ({ sourceCount }: { sourceCount: Argument }) => `Archived · ${sourceCount}`,
    deleted: ({ sourceCount }: { sourceCount: Argument }) => `Deleted · ${sourceCount}`,
  },
}
