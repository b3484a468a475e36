import type { AgentPageStep } from '../../../protocol/agent_pages.ts'
import { siteOf } from '../../../protocol/agent_sites.ts'

const words: Readonly<Record<AgentPageStep['kind'], readonly [en: string, zh: string]>> = {
  open: ['Opening', '正在打开'],
  press: ['Pressing', '正在点按'],
  type: ['Typing', '正在输入'],
  choose: ['Choosing', '正在选择'],
  keys: ['Pressing keys', '正在按键'],
  hover: ['Looking around', '正在浏览'],
  drag: ['Dragging', '正在拖动'],
  scroll: ['Scrolling', '正在滚动'],
  back: ['Going back', '正在返回'],
  wait: ['Waiting for the page', '正在等待网页'],
  answerDialog: ['Answering the page', '正在回应网页'],
}

/** What the card of a tab says of a step. Nothing that a model has written. */
export function doing(step: AgentPageStep, locale: string): string {
  const [en, zh] = words[step.kind]
  const text = locale.startsWith('zh') ? zh : en
  return step.kind === 'open' ? `${text} ${siteOf(step.url) ?? ''}`.trim() : text
}
