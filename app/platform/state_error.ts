/** The person reads its message as it is: throw it also for what a feature refuses on purpose. */
export { StateError } from './misuse.ts'
