import { accountMediaType } from '../../protocol/account_service.ts'
import type { AnyOperation, ArgumentsOf, ResultOf } from '../../protocol/wire/wire.ts'
import { askService } from './ask_service.ts'

const way = {
  path: '/account/',
  mediaType: accountMediaType,
  patienceMs: 20_000,
  longestAnswer: 1024 * 1024,
}

/** One question to the account's service. */
export function askAccountService<O extends AnyOperation>(
  service: string,
  operation: O,
  args: ArgumentsOf<O>,
  givenUp?: AbortSignal,
): Promise<ResultOf<O>> {
  return askService(service, operation, args, way, givenUp)
}
