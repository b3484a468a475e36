/** What a release may still feel of a movement. */
const rememberedMs = 100

/** How fast a finger moves when it lets go, for the spring that takes over. */
export class PointerVelocity {
  #samples: { readonly x: number; readonly y: number; readonly timeMs: number }[] = []

  /** Takes every move, a pointer event's `timeStamp` as its time. */
  add(x: number, y: number, timeMs: number): void {
    this.#samples = [
      ...this.#samples.filter((sample) => timeMs - sample.timeMs <= rememberedMs),
      { x, y, timeMs },
    ]
  }

  /** In pixels per second; none when the finger rested before the release. */
  at(releaseMs: number): { x: number; y: number } {
    const first = this.#samples[0]
    const last = this.#samples.at(-1)
    if (!first || !last || last.timeMs === first.timeMs || releaseMs - last.timeMs > rememberedMs / 2) {
      return { x: 0, y: 0 }
    }
    const seconds = (last.timeMs - first.timeMs) / 1000
    return { x: (last.x - first.x) / seconds, y: (last.y - first.y) / seconds }
  }
}
