import { pushPage } from '../../design/routes/pages.ts'

/** Resolves when the person is back in the browser. */
export async function openLearningHome(): Promise<void> {
  const { LearningHome } = await import('./LearningHome.tsx')
  await pushPage(() => <LearningHome />)
}
