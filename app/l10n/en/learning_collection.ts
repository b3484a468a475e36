import { counted } from '../en/plural.ts'
import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const learningCollection: Texts['learningCollection'] = {
  title: 'Collect Learning Materials',
  loadFailed: ({ error }: { error: Argument }) => `Could not load materials: ${error}`,
  untitledNotebook: 'Untitled Notebook',
  addSourceFailed: 'Could not add source',
  addSourceConflict: 'This page is already in this notebook.',
  addSourceSuccess: 'Added to notebook',
  sourcesTitle: 'Added Sources',
  removeSourceFailed: 'Could not remove source',
  generationRequestFailed: 'Could not generate content',
  addCurrentPageFirst: 'Please add the current page first.',
  refreshSourcesFailed: ({ error }: { error: Argument }) => `Could not update materials: ${error}`,
  refreshNotebookFailed: ({ error }: { error: Argument }) => `Could not update notebook: ${error}`,
  refreshingNotebook: 'Updating notebook...',
  refreshingSources: 'Updating materials...',
  noSources: 'No sources added yet.',
  sourceCount: ({ count }: { count: Argument }) => counted(count, 'source'),
  currentPage: 'Current Page',
  extractingPage: 'Extracting article text...',
  addPageDescription: 'Add this page to your notebook.',
  addCurrentPage: 'Add Current Page',
}
