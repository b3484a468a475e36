import { useLayoutEffect, useRef } from 'react'
import { type FrameSample, isJanky } from './frame_timing_monitor.ts'
import styles from './PerformancePanel.module.css'

interface FrameChartProps {
  readonly samples: readonly FrameSample[]
  readonly refreshRateHz: number
}

const height = 112
const labelWidth = 58
const shownFrames = 48
const red = 'rgb(255 79 72)'
const rows = [
  { label: 'UI', colour: 'rgb(255 159 90)', of: ({ buildMs }: FrameSample) => buildMs },
  { label: 'Raster', colour: 'rgb(159 232 112)', of: ({ rasterMs }: FrameSample) => rasterMs },
  { label: 'Vsync', colour: 'rgb(181 156 255)', of: ({ vsyncOverheadMs }: FrameSample) => vsyncOverheadMs },
]
const rowHeight = height / rows.length

/** What the latest frames took, each part in a row of its own. A row is as high as one frame may take. */
export function FrameChart({ samples, refreshRateHz }: FrameChartProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const element = canvas.current as HTMLCanvasElement
    const width = element.clientWidth
    element.width = width * devicePixelRatio
    element.height = height * devicePixelRatio
    const context = element.getContext('2d') as CanvasRenderingContext2D
    context.scale(devicePixelRatio, devicePixelRatio)
    drawGrid(context, width)
    if (width > labelWidth) drawFrames(context, width, samples.slice(-shownFrames), refreshRateHz)
  }, [samples, refreshRateHz])
  return <canvas ref={canvas} className={styles.chart} />
}

function drawGrid(context: CanvasRenderingContext2D, width: number): void {
  context.fillStyle = 'rgb(123 132 144 / 40%)'
  for (let row = 0; row <= rows.length; row += 1)
    context.fillRect(0, Math.min(row * rowHeight, height - 1), width, 1)
  for (let column = 0; column <= 4; column += 1)
    context.fillRect(Math.min(labelWidth + (column * (width - labelWidth)) / 4, width - 1), 0, 1, height)
  context.fillStyle = 'rgb(216 222 231)'
  context.font = '11px monospace'
  context.textBaseline = 'middle'
  for (const [at, { label }] of rows.entries())
    context.fillText(label, 3, (at + 0.5) * rowHeight, labelWidth - 4)
}

function drawFrames(
  context: CanvasRenderingContext2D,
  width: number,
  samples: readonly FrameSample[],
  refreshRateHz: number,
): void {
  const frameMs = 1000 / refreshRateHz
  const slot = (width - labelWidth) / samples.length
  for (const [at, sample] of samples.entries()) {
    const left = labelWidth + at * slot
    for (const [row, { colour, of }] of rows.entries()) {
      const ms = of(sample)
      const tall = Math.max(1.5, (rowHeight - 5) * Math.min(ms / frameMs, 1))
      context.fillStyle = ms > frameMs ? red : colour
      const bottom = (row + 1) * rowHeight - 2.5
      context.fillRect(left + 0.12 * slot, bottom - tall, Math.max(1, 0.76 * slot), tall)
    }
    if (!isJanky(sample.intervalMs, refreshRateHz)) continue
    const wide = Math.max(1, 0.22 * slot)
    context.fillStyle = red
    context.fillRect(left + (slot - wide) / 2, 0, wide, height)
  }
}
