/** An argument that the program should not have passed. */
export class ArgumentError extends Error {
  readonly argument: string

  constructor(argument: string, message: string) {
    super(message)
    this.name = 'ArgumentError'
    this.argument = argument
  }
}

/** The trimmed text. */
export function requireNonBlank(value: string, argument: string): string {
  const trimmed = value.trim()
  if (trimmed === '') throw new ArgumentError(argument, 'must not be empty')
  return trimmed
}
