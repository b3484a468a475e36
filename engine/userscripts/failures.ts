import { undeclaredHost } from '../../protocol/user_script_world.ts'

/** What a script reads when a command has failed: its kind, then what is wrong. */
export const stateFailure = (message: string) => new Error(`Bad state: ${message}`)
export const formatFailure = (message: string) => new Error(`FormatException: ${message}`)
export const unsupported = (message: string) => new Error(`Unsupported operation: ${message}`)
export const notDeclared = (host: string) => new Error(`${undeclaredHost}${host}; declare @connect ${host}`)
