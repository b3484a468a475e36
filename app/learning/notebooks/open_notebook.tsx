import { pushPage } from '../../design/routes/pages.ts'

interface Opening {
  /** The person has come to add files. */
  readonly isForFiles?: boolean
}

/** Resolves when the person has left it. */
export async function openNotebook(notebookId: string, opening: Opening = {}): Promise<void> {
  const { NotebookPage } = await import('./NotebookPage.tsx')
  await pushPage(() => <NotebookPage notebookId={notebookId} {...opening} />)
}
