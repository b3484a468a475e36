import { useEffect, useRef, useState } from 'react'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { type StorageUsage, storageRepository } from './storage_repository.ts'

interface ShownStorage {
  /** None while it is being counted. */
  readonly usage: OperationResult<StorageUsage> | undefined
  /** From the question to the new figures. */
  readonly isBusy: boolean
  readonly isClearing: boolean
  readonly refresh: () => Promise<void>
  /** Asks first. */
  readonly clearCache: () => Promise<void>
}

interface ClearOptions {
  /** What the button says that goes on. */
  readonly confirmLabel: () => string
  readonly onFailure: (error: unknown) => void
}

/** How much is stored, and the way to less. */
export function useStorage({ confirmLabel, onFailure }: ClearOptions): ShownStorage {
  const [usage, setUsage] = useState<OperationResult<StorageUsage>>()
  const [step, setStep] = useState<'asking' | 'clearing'>()
  const lastCount = useRef(0)
  const refresh = async () => {
    const count = ++lastCount.current
    setUsage(undefined)
    const counted = await storageRepository.usage()
    if (count === lastCount.current) setUsage(counted)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: counted once, and then when somebody asks
  useEffect(() => void refresh(), [])

  const clearCache = async () => {
    if (step) return
    setStep('asking')
    try {
      if (!(await confirmClearing(confirmLabel))) return
      setStep('clearing')
      const result = await storageRepository.clearCache()
      if (result.outcome === 'failure') onFailure(result.error)
      await refresh()
    } finally {
      setStep(undefined)
    }
  }
  return { usage, isBusy: step !== undefined, isClearing: step === 'clearing', refresh, clearCache }
}

function confirmClearing(confirmLabel: () => string): Promise<boolean> {
  return showGlassConfirmDialog(() => {
    const texts = currentTranslations().storage
    return {
      title: texts.clearImages,
      message: texts.cacheNote,
      confirm: { label: confirmLabel(), testId: 'storage-clear-confirm' },
    }
  })
}
