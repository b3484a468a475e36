import { useAtomValue } from 'jotai'
import { useEffect, useRef, useState } from 'react'
import { telemetry } from '../../../protocol/telemetry.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { callHost } from '../../platform/host_channels.ts'
import { DiagnosticPanelFrame } from './DiagnosticPanelFrame.tsx'
import { FrameChart } from './FrameChart.tsx'
import { followFrames } from './follow_frames.ts'
import { FrameTimingMonitor } from './frame_timing_monitor.ts'
import styles from './PerformancePanel.module.css'
import { performancePanelProvider } from './performance_panel.ts'

const refreshEveryMs = 250
const readMemoryEveryMs = 1000

/** How smoothly the browser draws, over everything that it shows. Off, it costs nothing. */
export function PerformancePanel() {
  return useAtomValue(performancePanelProvider) ? <OpenPanel /> : undefined
}

function OpenPanel() {
  const { title } = useTexts().settings.advanced.performanceMonitor
  const marks = useRef<HTMLDivElement>(null)
  const statistics = useFrameStatistics(marks)
  const memory = useMemory()
  const { averageFps, averageIntervalMs, jankCount, samples, refreshRateHz } = statistics
  /** Of the time that one frame has. */
  const share = (ms: number) => `${Math.round((ms * refreshRateHz) / 10)}%`
  return (
    <DiagnosticPanelFrame
      corner="top"
      className={styles.panel}
      aria-label={title}
      data-testid="performance-hud"
    >
      <header className={styles.header}>
        <span>Vexlan · Chromium</span>
        <span>
          [{Math.round(innerWidth)}×{Math.round(innerHeight)}]
        </span>
        <span>{devicePixelRatio.toFixed(1)}×</span>
        <span className={styles.good}>
          {'Composited  '}
          {refreshRateHz.toFixed(0)}Hz
        </span>
        <span>App Memory</span>
        <span>
          {megabytes(memory.now)}MB [{megabytes(memory.peak)}MB peak]
        </span>
      </header>
      <table className={styles.metrics}>
        <tbody>
          <Metric name="FPS" value={averageFps.toFixed(2)} kind="fps" />
          <Metric name="Frame Interval" value={inMs(averageIntervalMs)} kind="interval" />
          <Metric
            name="UI Build"
            value={inMs(statistics.averageBuildMs)}
            share={share(statistics.averageBuildMs)}
            kind="build"
          />
          <Metric
            name="Raster"
            value={inMs(statistics.averageRasterMs)}
            share={share(statistics.averageRasterMs)}
            kind="raster"
          />
          <Metric
            name="Vsync Overhead"
            value={inMs(statistics.averageVsyncOverheadMs)}
            share={share(statistics.averageVsyncOverheadMs)}
            kind="overhead"
          />
          <Metric
            name="Jank"
            value={`${jankCount} / ${samples.length}`}
            kind={jankCount > 0 ? 'bad' : 'good'}
          />
        </tbody>
      </table>
      <FrameChart samples={samples} refreshRateHz={refreshRateHz} />
      <div ref={marks} className={styles.marks} aria-hidden />
    </DiagnosticPanelFrame>
  )
}

interface MetricProps {
  readonly name: string
  readonly value: string
  readonly share?: string
  readonly kind: 'fps' | 'interval' | 'build' | 'raster' | 'overhead' | 'good' | 'bad'
}

function Metric({ name, value, share, kind }: MetricProps) {
  return (
    <tr className={styles[kind]}>
      <th scope="row">{name}</th>
      <td>{value}</td>
      <td>{share && `| ${share}`}</td>
    </tr>
  )
}

function useFrameStatistics(marks: React.RefObject<HTMLElement | null>) {
  const [monitor] = useState(() => new FrameTimingMonitor())
  const [statistics, setStatistics] = useState(monitor.statistics)
  useEffect(() => {
    let shownAtMs = 0
    return followFrames(marks.current as HTMLElement, (timings) => {
      monitor.add(timings)
      const now = performance.now()
      if (now - shownAtMs < refreshEveryMs) return
      shownAtMs = now
      setStatistics(monitor.statistics)
    })
  }, [monitor, marks])
  return statistics
}

/** Of all our processes, in bytes. */
function useMemory() {
  const [memory, setMemory] = useState({ now: 0, peak: 0 })
  useEffect(() => {
    const read = async () => {
      const now = await callHost(telemetry.memory).catch(() => 0)
      setMemory(({ peak }) => ({ now, peak: Math.max(now, peak) }))
    }
    void read()
    const timer = setInterval(read, readMemoryEveryMs)
    return () => clearInterval(timer)
  }, [])
  return memory
}

const inMs = (value: number) => `${value.toFixed(2)}ms`
const megabytes = (bytes: number) => (bytes / 1_048_576).toFixed(0)
