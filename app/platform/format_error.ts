/** Data that does not have the form it should have. The person reads the message behind "Data format error". */
export class FormatError extends Error {
  constructor(message: string) {
    super(message)
    this.name = 'FormatError'
  }
}
