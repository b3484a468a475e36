/** The person reads its message as it is: throw it also for what a feature refuses on purpose. */
export { StateError } from '../core_bridge/runtime/misuse.ts'
