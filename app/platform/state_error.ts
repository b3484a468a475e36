/**
 * What can't be done as things stand. The person reads its message as it is: throw it also for what a feature refuses on
 * purpose.
 */
export class StateError extends Error {
  constructor(message: string) {
    super(message)
    this.name = 'StateError'
  }
}
