import { useEffect, useState } from 'react'
import type { UserScriptOutline } from '../../../protocol/userscripts.ts'
import { pair } from '../../l10n/l10n.ts'
import styles from './UserScriptNotes.module.css'
import { userScriptRepository } from './userscript_repository.ts'

interface UserScriptNotesProps {
  readonly source: string
  /** Not the text of an installed script that is edited. */
  readonly isNew: boolean
}

const afterTypingMs = 200
const endOfHeader = /^[ \t]*\/\/[ \t]*==\/UserScript==[ \t]*$/m

/** What the source alone doesn't say at a glance. It follows what is typed. */
export function UserScriptNotes({ source, isNew }: UserScriptNotesProps) {
  const [outline, setOutline] = useState<UserScriptOutline>()
  // A long script takes its time on the way to the core, which needs no more than this.
  const end = endOfHeader.exec(source)
  const header = end ? source.slice(0, end.index + end[0].length) : ''
  useEffect(() => {
    let isLatest = true
    const timer = setTimeout(async () => {
      const read = await userScriptRepository.outline(header).catch(() => undefined)
      if (isLatest) setOutline(read)
    }, afterTypingMs)
    return () => {
      isLatest = false
      clearTimeout(timer)
    }
  }, [header])
  if (!outline) return null
  const { leftOut, hosts, replaces } = outline
  return (
    <ul className={styles.notes} data-testid="userscript-notes">
      {isNew && replaces !== undefined && (
        <li>{pair(`将替换已安装的脚本：${replaces}`, `Replaces the installed script: ${replaces}`)}</li>
      )}
      {hosts.length > 0 && (
        <li>
          {pair('可以访问：', 'May connect to: ')}
          {hosts.map(nameOfHost).join(pair('、', ', '))}
        </li>
      )}
      {leftOut.length > 0 && (
        <li className={styles.warning}>
          {pair('以下各行无法使用，已忽略：', 'Left out, because they can’t be used: ')}
          {leftOut.join(pair('、', ', '))}
        </li>
      )}
    </ul>
  )
}

function nameOfHost(host: string): string {
  if (host === 'self') return pair('所在网页的网站', 'the site of its page')
  return host === '*' ? pair('所有网站', 'any site') : host
}
