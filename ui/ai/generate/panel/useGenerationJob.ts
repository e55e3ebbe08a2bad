import { useCallback, useEffect, useRef, useState } from 'react'
import { clamp } from '@/common/basics'
import { explainFailure } from '@/making/world/services'
import { globalToast } from '@/ui/shell/toast'
import { runnerForTool } from '../runners'
import type { GenerationResult, RunnerInput } from '../types'

interface JobState {
  running: boolean
  progress: number
  caption: string
  result: GenerationResult | null
  error: string | null
}

const IDLE: JobState = { running: false, progress: 0, caption: '', result: null, error: null }

/** A tool's run. One that was dropped changes nothing any more, whenever its service answers. */
export function useGenerationJob(toolId: string) {
  const [state, setState] = useState(IDLE)
  const current = useRef(0)
  const cancel = useRef(new AbortController())

  const drop = useCallback(() => {
    current.current++
    cancel.current.abort()
  }, [])
  const clear = useCallback(() => {
    drop()
    setState(IDLE)
  }, [drop])
  useEffect(() => drop, [drop])

  const run = async (
    input: RunnerInput,
    { onDone }: { onDone?: (result: GenerationResult) => void } = {},
  ) => {
    const runner = runnerForTool(toolId)
    if (!runner) return
    const number = ++current.current
    cancel.current = new AbortController()
    const change = (part: Partial<JobState>) => {
      if (number === current.current) setState((before) => ({ ...before, ...part }))
    }
    change({ ...IDLE, running: true })
    try {
      const result = await runner({ ...input, signal: cancel.current.signal }, (percent, caption) =>
        change({ progress: clamp(percent, 0, 100), ...(caption !== undefined && { caption }) }),
      )
      if (number !== current.current) return
      change({ result })
      onDone?.(result)
    } catch (problem) {
      if (number !== current.current) return
      const error =
        typeof problem === 'string'
          ? problem
          : explainFailure(problem) || 'Generierung fehlgeschlagen (Netzwerkfehler).'
      console.error(`[KI:${toolId}]`, problem)
      change({ error })
      globalToast.error(error)
    } finally {
      change({ running: false, progress: 0, caption: '' })
    }
  }

  return { ...state, run, clear }
}
