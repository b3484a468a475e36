import type { FrameStepWish, StepInPage, StepOutcome } from '../../../protocol/agent_page_words.ts'
import { nameOf, roleOf } from './describe.ts'
import { Stopped } from './outcomes.ts'
import { press, pressAt } from './press.ts'
import { isAsSeen, referredElement } from './references.ts'
import { typeInto } from './type.ts'

/** Does one step in this frame, or says why not. */
export async function act({ step, foreignHost }: FrameStepWish): Promise<StepOutcome> {
  try {
    if (foreignHost !== undefined && step.kind !== 'hover' && step.kind !== 'scroll')
      return { kind: 'needs', needs: { kind: 'useSite', host: foreignHost } }
    return await run(step)
  } catch (error) {
    if (error instanceof Stopped) return error.outcome
    throw error
  }
}

const done: StepOutcome = { kind: 'done' }

async function run(step: StepInPage): Promise<StepOutcome> {
  switch (step.kind) {
    case 'press':
      if (typeof step.target !== 'string') return pressAt(step.target, step.isLast) ?? done
      press(find(step.target), step.isLast)
      return done
    case 'type':
      typeInto(find(step.target), step.text)
      return done
    default:
      throw Stopped.because(`${step.kind} is not possible here yet`)
  }
}

function find(reference: string): Element {
  const element = referredElement(reference)
  if (!element) throw Stopped.because(`${reference} is no longer in the page: look at what is there now`)
  const name = nameOf(element)
  if (isAsSeen(element, name)) return element
  throw Stopped.because(`${reference} is another one now, the ${roleOf(element)} "${name}": look again`)
}
