import type { AgentToolOperation } from '../../../../protocol/agent_tools.ts'
import { cutText } from '../../../../protocol/page_lengths.ts'
import { pair } from '../../../l10n/l10n.ts'

interface StepLine {
  readonly text: string
  readonly link: string | undefined
}

const mostLines = 8
const longestText = 120

/**
 * What an assistant has put into a page, and where it has gone: the person may want to know it later. Scrolling says
 * nothing without the page.
 */
export function pageStepLines({ kind, state, activities = [] }: AgentToolOperation): readonly StepLine[] {
  if (kind !== 'pageAct' || state.tag !== 'succeeded' || state.request.tag !== 'raw') return []
  const pressed = activities.filter((activity) => activity.kind === 'pressInPage').values()
  return stepsIn(state.request.argumentsJson)
    .slice(0, activities[0]?.count ?? 0)
    .flatMap((step) => lineOf(step, step.do === 'press' ? pressed.next().value?.target : undefined))
    .slice(0, mostLines)
}

/** As the model has written them. */
function stepsIn(argumentsJson: string): readonly Readonly<Record<string, unknown>>[] {
  try {
    const { steps } = JSON.parse(argumentsJson) ?? {}
    return Array.isArray(steps) ? steps.filter((step) => typeof step === 'object' && step !== null) : []
  } catch {
    return []
  }
}

function lineOf(step: Readonly<Record<string, unknown>>, pressed: string | undefined): readonly StepLine[] {
  const words = (value: unknown) => {
    const text = (Array.isArray(value) ? value.join(', ') : String(value ?? '')).trim()
    const cut = cutText(text, longestText)
    return cut === text ? text : `${cut}…`
  }
  const line = (text: string, link?: string): readonly StepLine[] => [{ text, link }]
  switch (step.do) {
    case 'open': {
      const url = URL.parse(String(step.url))
      if (!url || !/^https?:$/.test(url.protocol)) return []
      return line(pair(`打开 ${url.host}`, `Opened ${url.host}`), url.href)
    }
    case 'type':
      return line(pair(`输入“${words(step.text)}”`, `Typed “${words(step.text)}”`))
    case 'choose':
      return line(pair(`选择“${words(step.values)}”`, `Chose “${words(step.values)}”`))
    case 'press':
      return pressed ? line(pair(`点按“${words(pressed)}”`, `Pressed “${words(pressed)}”`)) : []
    default:
      return []
  }
}
