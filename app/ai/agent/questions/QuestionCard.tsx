import { useAtomValue } from 'jotai'
import { CircleHelp, Hand } from 'lucide-react'
import { useContext, useEffect, useId, useState } from 'react'
import type { AgentQuestion } from '../../../../protocol/agent_questions.ts'
import { siteOf } from '../../../../protocol/agent_sites.ts'
import { openTab } from '../../../browser/scene/scene.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { displayText, effectiveUrl } from '../../../browser/tabs/tab_state.ts'
import { leadToTab, sayFailure } from '../../../browser/workspace/workspace.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useNoticed } from '../../../design/press/noticed.ts'
import { appLocaleProvider } from '../../../l10n/l10n.ts'
import { apart } from '../../../l10n/writing_direction.ts'
import { LeaveChat } from '../../chat/messages/chat_host.ts'
import { agentWorkspaceController } from '../workspace/agent_workspace.ts'
import { answerQuestion, markSeen, visitedQuestionsProvider } from './agent_questions.ts'
import styles from './QuestionCard.module.css'
import { endsWithReturn, isTakenByPerson, wordsOf } from './question_words.ts'

/** The browser's own question, with the buttons that answer it. */
export function QuestionCard({ question }: { readonly question: AgentQuestion }) {
  useAtomValue(appLocaleProvider)
  const isNoticed = useNoticed()
  const leaveChat = useContext(LeaveChat)
  const titleId = useId()
  const [isAnswered, setAnswered] = useState(false)
  const { id, tabId } = question
  useEffect(() => markSeen(id), [id])
  const { title, detail, names = [], yes, no, isDestructive } = wordsOf(question)
  const wantsReturn = endsWithReturn(question)
  const isDoneThere = useAtomValue(visitedQuestionsProvider).has(id) || isTakenByPerson(question)
  const tab = tabId === undefined ? undefined : findTab(tabId)

  const answer = async (isAllowed: boolean) => {
    setAnswered(true)
    const isDone = await sayFailure(
      wantsReturn ? agentWorkspaceController.returnClaim(tabId ?? '') : answerQuestion(id, isAllowed),
    )
    if (!isDone) setAnswered(false)
  }
  const showTab = () => {
    leaveChat()
    void leadToTab(tabId ?? '', openTab)
  }
  const returnTab = { name: 'return', label: yes, press: () => void answer(true) }
  const seeTab = { name: 'show-tab', label: no, press: showTab }
  // The last one is what they most likely want now.
  const returning = isDoneThere ? [seeTab, returnTab] : [returnTab, seeTab]
  const deciding = [
    { name: 'no', label: no, press: () => void answer(false) },
    { name: 'yes', label: yes, press: () => void answer(true) },
  ]
  const buttons = wantsReturn ? returning : deciding
  const Icon = wantsReturn ? Hand : CircleHelp
  return (
    <section
      className={styles.card}
      data-question={id}
      data-kind={wantsReturn ? 'yours' : 'question'}
      data-calm={isNoticed || undefined}
      aria-labelledby={titleId}
      data-testid={`agent-question-${question.kind}`}
    >
      <h3 id={titleId} className={styles.title}>
        <Icon aria-hidden size={16} />
        <span>{title}</span>
      </h3>
      {wantsReturn && tab && <p className={styles.tab}>{placeOf(tab)}</p>}
      {names.length > 0 && (
        <ul className={styles.names}>
          {names.map((name, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two bookmarks may have one name
            <li key={index}>{name}</li>
          ))}
        </ul>
      )}
      {detail && <p>{detail}</p>}
      <div className={styles.buttons}>
        {buttons.map(({ name, label, press }, index) => {
          const isMain = index === buttons.length - 1
          return (
            <GlassActionButton
              key={name}
              label={label}
              height={36}
              cornerRadius={18}
              background={isMain ? (isDestructive ? 'var(--danger)' : 'var(--action)') : undefined}
              contentColour={isMain ? (isDestructive ? 'var(--on-danger)' : 'var(--on-action)') : undefined}
              data-testid={`agent-question-${name}`}
              onPressed={() => {
                if (isNoticed && !isAnswered) press()
              }}
            />
          )
        })}
      </div>
    </section>
  )
}

/** Its site first: a page may call itself whatever it likes. */
function placeOf({ state }: BrowserTabRuntime): string {
  const site = siteOf(effectiveUrl(state))
  const title = apart(displayText(state))
  return site === undefined ? title : `${site} · ${title}`
}
