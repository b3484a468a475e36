import { pushPage } from '../../design/routes/pages.ts'
import { NotebookPage } from './NotebookPage.tsx'

export function openNotebook(notebookId: string): Promise<void> {
  return pushPage(() => <NotebookPage notebookId={notebookId} />)
}
