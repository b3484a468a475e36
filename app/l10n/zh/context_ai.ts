import type { Argument } from '../forms.ts'

export const contextAi = {
  askAi: '问 AI',
  explainConcept: '解释概念',
  askHint: '围绕这段内容提问...',
  missingContextHint: '请先打开笔记本或学习关卡',
  send: '发送',
  explaining: '正在解释...',
  replying: '正在回复...',
  replyInterrupted: '回复中断，可重试',
  explainSelection: ({ selection }: { selection: Argument }) => `解释「${selection}」`,
}
