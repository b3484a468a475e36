import { pushPage } from '../../design/routes/pages.ts'

/** Resolves when the person has left it. */
export async function openNotebook(notebookId: string): Promise<void> {
  const { NotebookPage } = await import('./NotebookPage.tsx')
  await pushPage(() => <NotebookPage notebookId={notebookId} />)
}
