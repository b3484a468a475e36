import { learningFiles } from '../../../protocol/host_channels.ts'
import { learningSourceEndings } from '../../../protocol/learning/materials.ts'
import type { ValueOf } from '../../../protocol/wire/wire.ts'
import { callHost } from '../../platform/host_channels.ts'

/** The window knows a file only by its token, which goes to the core. */
export type SourceFile = ValueOf<typeof learningFiles.takeChosen.gives>[number]

/** Lets the person choose files to learn from. None when they think better of it. */
export async function pickLearningSourceFiles(): Promise<readonly SourceFile[]> {
  const input = document.createElement('input')
  input.type = 'file'
  input.multiple = true
  input.hidden = true
  input.id = `learning-sources-${crypto.randomUUID()}`
  input.accept = Object.keys(learningSourceEndings)
    .map((ending) => `.${ending}`)
    .join()
  // The host finds the files in the element.
  document.body.append(input)
  try {
    const isChosen = await new Promise<boolean>((resolve) => {
      input.onchange = () => resolve(true)
      input.oncancel = () => resolve(false)
      input.click()
    })
    return isChosen ? await callHost(learningFiles.takeChosen, input.id) : []
  } finally {
    input.remove()
  }
}
