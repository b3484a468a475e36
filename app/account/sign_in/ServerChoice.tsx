import { Server } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { AuthError } from '../../../protocol/errors.ts'
import { coreErrorOf, declaredErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { AccountAuthField } from './AccountAuthField.tsx'
import { AuthHead } from './AuthHead.tsx'
import { chooseAccountServer, loadAccountServer } from './account_server.ts'
import { FormProblem } from './FormProblem.tsx'
import { LinkButton } from './LinkButton.tsx'
import styles from './ServerChoice.module.css'
import { SubmitButton } from './SubmitButton.tsx'

interface ServerChoiceProps {
  /** The one in use. Without it there are no accounts yet. */
  readonly address: string | undefined
  readonly onLeft: () => void
}

/** Accounts live on a server that the person knows. It is tried before it is kept. */
export function ServerChoice({ address = '', onLeft }: ServerChoiceProps) {
  const texts = useTexts().accountFlow
  const [typed, setTyped] = useState(address)
  const [isBusy, setIsBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  const connect = async (event?: FormEvent) => {
    event?.preventDefault()
    if (isBusy || typed.trim() === '') return
    setIsBusy(true)
    setProblem(undefined)
    try {
      await chooseAccountServer(typed)
      onLeft()
    } catch (error) {
      setProblem(describeProblem(error))
    } finally {
      setIsBusy(false)
    }
  }
  return (
    <form onSubmit={connect} noValidate>
      <AuthHead title={pair('账号服务器', 'Account server')}>
        {address === ''
          ? pair(
              '此浏览器还没有账号服务器。请输入你自己或你信任的人运行的服务器地址，账号保存在那里。',
              'This browser has no account server yet. Enter the address of one that you, or somebody you trust, runs: accounts are kept there.',
            )
          : pair(
              '你的账号保存在此服务器上。换用其他服务器后，需要那里的账号。',
              'Your account is kept on this server. On another one you need an account of its own.',
            )}
      </AuthHead>
      <AccountAuthField
        label={pair('服务器地址', 'Server address')}
        icon={Server}
        type="text"
        inputMode="url"
        autoComplete="off"
        value={typed}
        onChanged={setTyped}
        isDisabled={isBusy}
        isFirst
        data-testid="account-server-address"
      />
      <FormProblem text={problem} />
      <div className={styles.submit}>
        <SubmitButton
          label={pair('连接', 'Connect')}
          isBusy={isBusy}
          onPressed={typed.trim() === '' ? undefined : () => void connect()}
          data-testid="account-server-connect"
        />
      </div>
      {address !== '' && (
        <div className={styles.cancel}>
          <LinkButton
            label={texts.cancel}
            data-testid="account-server-cancel"
            onPressed={() => {
              // It ends a trial that may take long.
              if (isBusy) void loadAccountServer()
              onLeft()
            }}
          />
        </div>
      )}
    </form>
  )
}

function describeProblem(error: unknown): string {
  const value = declaredErrorOf(error)
  if (coreErrorOf(error)?.kind.tag === 'network') {
    return pair(
      '无法连接到此服务器。请检查地址，并确认服务器正在运行。',
      'This server does not answer. Check the address, and whether the server runs.',
    )
  }
  const status = AuthError.is(value) && value.tag === 'server' ? value.status : undefined
  if (status === 400) {
    return pair(
      '地址应以 https:// 开头；只有本机上的服务器可以使用 http://。',
      'The address begins with https://. Only a server on this computer may do with http://.',
    )
  }
  if (status === 404) return pair('此地址没有账号服务器。', 'There is no account server at this address.')
  return describeErrorForUser(error)
}
