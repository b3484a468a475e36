import { useLayoutEffect, useRef } from 'react'
import { type FrameSample, isJanky, windowMs } from './frame_timing_monitor.ts'
import styles from './PerformancePanel.module.css'

interface FrameChartProps {
  readonly samples: readonly FrameSample[]
  readonly refreshRateHz: number
}

const height = 112
/** How many times the time of one frame has room. */
const shownBudgets = 3

/** Each frame of the last two seconds as a bar, as high as it was long: drawing, showing, and waiting. */
export function FrameChart({ samples, refreshRateHz }: FrameChartProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const element = canvas.current as HTMLCanvasElement
    const width = element.clientWidth
    element.width = width * devicePixelRatio
    element.height = height * devicePixelRatio
    const context = element.getContext('2d') as CanvasRenderingContext2D
    context.scale(devicePixelRatio, devicePixelRatio)
    draw(context, width, samples, refreshRateHz)
  }, [samples, refreshRateHz])
  return <canvas ref={canvas} className={styles.chart} />
}

function draw(
  context: CanvasRenderingContext2D,
  width: number,
  samples: readonly FrameSample[],
  refreshRateHz: number,
): void {
  const budgetMs = 1000 / refreshRateHz
  const tall = (ms: number) => Math.min(ms / (shownBudgets * budgetMs), 1) * height
  const endMs = samples.at(-1)?.startMs ?? 0
  for (const { startMs, intervalMs, buildMs, rasterMs } of samples) {
    const right = width * (1 - (endMs - startMs) / windowMs)
    const wide = Math.max((intervalMs / windowMs) * width - 1, 1)
    const bar = (colour: string, fromMs: number, toMs: number) => {
      context.fillStyle = colour
      context.fillRect(right - wide, height - tall(toMs), wide, tall(toMs) - tall(fromMs))
    }
    bar(isJanky(intervalMs, refreshRateHz) ? '#ff706a' : 'rgb(255 255 255 / 22%)', 0, intervalMs)
    bar('#ffb454', 0, buildMs)
    bar('#9fe870', buildMs, buildMs + rasterMs)
  }
  context.fillStyle = 'rgb(255 255 255 / 60%)'
  context.fillRect(0, height - tall(budgetMs) - 0.5, width, 1)
}
