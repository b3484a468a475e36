import { firstHeldPointer, Handle } from '../../protocol/wire/wire.ts'

interface HeldObject {
  readonly type: string
  readonly value: unknown
  readonly close: () => void
}

/**
 * What the core keeps open for the window: running sessions and the like. Records of the database are not held;
 * their handles carry the row's id.
 */
export class HeldObjects {
  readonly #held = new Map<bigint, HeldObject>()
  /** Beginning with the time: the window may still let go of what a core before this one held. */
  #next = firstHeldPointer + BigInt(Date.now()) * 1000n

  hold<N extends string>(type: N, value: unknown, close: () => void = () => {}): Handle<N> {
    const pointer = this.#next++
    this.#held.set(pointer, { type, value, close })
    return new Handle(type, pointer)
  }

  get<T>({ type, pointer }: Handle): T {
    const found = this.#held.get(pointer)
    if (found?.type !== type) throw new Error(`no ${type} is open under ${pointer}`)
    return found.value as T
  }

  release(pointer: bigint): void {
    const found = this.#held.get(pointer)
    this.#held.delete(pointer)
    found?.close()
  }

  releaseAll(): void {
    for (const pointer of [...this.#held.keys()]) this.release(pointer)
  }
}
