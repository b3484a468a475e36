import type { Login, Way } from '../network/ways.ts'

interface ProxyQuestion {
  /** Its host and port. */
  readonly proxy: string
  readonly isWrong: boolean
}

/** A window that has loaded anew has forgotten what it was asked. */
const forgottenAfterMs = 300_000

/** What proxies want before they let anybody through. Kept as long as the browser runs. */
export class ProxyLogins {
  readonly #known = new Map<string, Login>()
  readonly #waiting = new Map<string, PromiseWithResolvers<Login | undefined>>()
  readonly #next = new Map<string, PromiseWithResolvers<Login>>()
  readonly #ask: (question: ProxyQuestion) => void
  #onLearned = () => {}

  constructor(ask: (question: ProxyQuestion) => void, environment: NodeJS.ProcessEnv = process.env) {
    this.#ask = ask
    // The engine reads the addresses there, and passes over the names and passwords in them.
    for (const [name, value = ''] of Object.entries(environment)) {
      const { username, password } = (/^(https?|all)_proxy$/i.test(name) && URL.parse(value)) || {}
      if (username)
        this.note(value, {
          username: decodeURIComponent(username),
          password: decodeURIComponent(password ?? ''),
        })
    }
  }

  /** By an address of the proxy. */
  known(url: string): Login | undefined {
    return this.#known.get(nameOf(url))
  }

  /** What somebody enters for this proxy from now on, wherever they are asked. */
  next(url: string): Promise<Login> {
    const next = this.#next.get(nameOf(url)) ?? Promise.withResolvers<Login>()
    this.#next.set(nameOf(url), next)
    return next.promise
  }

  note(url: string, login: Login): void {
    this.answer(nameOf(url), login)
  }

  /** Calls it whenever another one is known, and now if there is any. */
  follow(onLearned: () => void): void {
    this.#onLearned = onLearned
    if (this.#known.size > 0) onLearned()
  }

  isWaiting(proxy: string): boolean {
    return this.#waiting.has(proxy)
  }

  answer(proxy: string, login: Login | undefined): void {
    if (login) {
      const isNew = !isSame(this.#known.get(proxy), login)
      this.#known.set(proxy, login)
      if (isNew) this.#onLearned()
      this.#next.get(proxy)?.resolve(login)
      this.#next.delete(proxy)
    }
    this.#waiting.get(proxy)?.resolve(login)
    this.#waiting.delete(proxy)
  }

  async loginTo({ host, port }: Way, refused?: Login): Promise<Login | undefined> {
    const proxy = nameOf(`http://${host.includes(':') ? `[${host}]` : host}:${port}`)
    const known = this.#known.get(proxy)
    const isWrong = refused !== undefined && isSame(known, refused)
    if (known && !isWrong) return known
    const waiting = this.#waiting.get(proxy)
    if (waiting) return waiting.promise
    const answer = Promise.withResolvers<Login | undefined>()
    this.#waiting.set(proxy, answer)
    setTimeout(() => {
      if (this.#waiting.get(proxy) === answer) this.#waiting.delete(proxy)
      answer.resolve(undefined)
    }, forgottenAfterMs).unref()
    this.#ask({ proxy, isWrong })
    return answer.promise
  }
}

/** Always with its port. */
function nameOf(url: string): string {
  const { protocol, hostname, port } = new URL(url)
  return `${hostname}:${port || (protocol === 'https:' ? 443 : 80)}`
}

function isSame(one: Login | undefined, other: Login): boolean {
  return one?.username === other.username && one.password === other.password
}
