import type { ReceiverName } from '../../protocol/telemetry.ts'

/** Whom the person has named, by what they are told. */
export type ReceiverHosts = Readonly<Partial<Record<ReceiverName, string | undefined>>>

const texts = {
  en: {
    none: 'Nobody is told of errors of Vexlan or of its use: no receiver has been set.',
    faults:
      'is told of errors and crashes of Vexlan: what kind of error, when and where in the program, the version, system, computer and memory, and when the window was last in front. When a sign-in to your account is stuck or fails, also its steps with their times, and the numbers of your account and of this installation. Never addresses, titles, names of files, or what you type or read.',
    analytics: 'is told of each start and each return to the window, with the time and the version.',
    activity:
      'is told that Vexlan is in use, with each start and then at most once an hour, with a number of this installation that stays when you clear your data, the version, the system and the make of the computer, and once where you have heard of Vexlan, if you have said so.',
  },
  zh: {
    none: '未设置任何接收方：Vexlan 的错误和使用情况不会告诉任何人。',
    faults:
      '会收到 Vexlan 的错误和崩溃报告：错误类型、时间、在程序中的位置、版本、系统、电脑型号、内存，以及窗口最近何时在前台。账号登录卡住或失败时，还包括登录的各个步骤及时间、你的账号编号和此次安装的编号。其中绝不包含网址、标题、文件名，或你输入和阅读的内容。',
    analytics: '会收到每次启动和每次回到窗口的记录，包含时间和版本。',
    activity:
      '会收到 Vexlan 正在使用的记录（每次启动一次，之后最多每小时一次），包含此次安装的编号（清除数据后不变）、版本、系统和电脑型号；如果你填写过从哪里了解到 Vexlan，也会发送一次。',
  },
} as const

/** Items of the list that says what leaves this computer. */
export function listReceivers(hosts: ReceiverHosts, language: 'zh' | 'en'): string {
  const names = ['faults', 'analytics', 'activity'] as const
  const items = names.flatMap((name) => {
    const host = hosts[name]?.replace(/[^\w.:[\]-]/g, '')
    return host ? [`<li><strong>${host}</strong> ${texts[language][name]}</li>`] : []
  })
  return items.join('\n') || `<li>${texts[language].none}</li>`
}
