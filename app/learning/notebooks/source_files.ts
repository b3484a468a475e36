import { learningFiles } from '../../../protocol/host_channels.ts'
import { learningSourceEndings } from '../../../protocol/learning/materials.ts'
import type { ValueOf } from '../../../protocol/wire/wire.ts'
import { chooseFiles } from '../../platform/choose_files.ts'
import { callHost } from '../../platform/host_channels.ts'

/** The window knows a file only by its token, which goes to the core. */
export type SourceFile = ValueOf<typeof learningFiles.takeChosen.gives>[number]

/** Lets the person choose files to learn from. None when they think better of it. */
export async function pickLearningSourceFiles(): Promise<readonly SourceFile[]> {
  const chosen = await chooseFiles({
    endings: Object.keys(learningSourceEndings),
    multiple: true,
    take: (elementId) => callHost(learningFiles.takeChosen, elementId),
  })
  return chosen ?? []
}
