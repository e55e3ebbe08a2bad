import { useEffect, useRef } from 'react'
import { messageOf } from '@/common/basics'
import { createStore } from '@/common/store'
import { formatGigabytes, providerLabel } from '@/common/voices'
import { type InstallStep, type LocalEngine, LocalVoiceClient, type LocalVoiceProbe } from '@/making/voices'
import { whileAtWork } from '@/ui/projects'
import { ErrorBanner, Icon, SmallButton, WorkProgress } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

interface Setup {
  step?: InstallStep
  cancel?: AbortController
  isStopped?: boolean
  error?: string
}

/** Setting up takes minutes: it goes on, and can be stopped, when its tab was left and shown again. */
const setups = createStore<Partial<Record<LocalEngine, Setup>>>({})
const note = (engine: LocalEngine, setup: Setup) => setups.set((all) => ({ ...all, [engine]: setup }))

async function setUp(engine: LocalEngine) {
  const cancel = new AbortController()
  note(engine, { step: {}, cancel })
  const onProgress = (step: InstallStep) => {
    const now = setups.get()[engine]
    if (step.phase !== 'log' && now?.step) note(engine, { ...now, step })
  }
  try {
    const install = () => LocalVoiceClient.install(engine, { onProgress, signal: cancel.signal })
    await whileAtWork(null, install, 'Stimmen werden noch eingerichtet: Das fängt sonst von vorn an.')
    note(engine, {})
  } catch (problem) {
    note(engine, setups.get()[engine]?.isStopped ? {} : { error: messageOf(problem) })
  }
}

function stop(engine: LocalEngine) {
  const setup = setups.get()[engine]
  note(engine, { ...setup, isStopped: true })
  setup?.cancel?.abort()
}

interface EngineRowProps {
  engine: LocalEngine
  probe: LocalVoiceProbe
  onChanged: () => void
}

/** One family of free voices: whether it speaks, or what setting it up takes. */
export function EngineRow({ engine, probe, onChanged }: EngineRowProps) {
  const { step, isStopped = false, error } = useStoreSelector(setups, (all) => all[engine]) ?? {}
  const state = probe.models[engine]
  const wasRunning = useRef(false)
  useEffect(() => {
    if (wasRunning.current && !step) onChanged()
    wasRunning.current = step !== undefined
  }, [step, onChanged])
  return (
    <li className="flex flex-col gap-1 text-xs">
      <div className="flex min-h-8 flex-wrap items-center gap-x-2">
        <span className="flex-1 whitespace-nowrap">{providerLabel(engine)}</span>
        {state?.ready ? (
          <span className="flex items-center gap-1 text-muted">
            <Icon name="check" size={14} /> bereit
          </span>
        ) : step ? null : (
          <SmallButton
            variant="ghost"
            className="-mr-2"
            disabled={!state?.installable}
            title={state?.installable ? undefined : probe.reason}
            onClick={() => void setUp(engine)}
          >
            Einrichten{state && ` (${formatGigabytes(state.approxBytes)})`}
          </SmallButton>
        )}
      </div>
      {step && (
        <WorkProgress
          text={isStopped ? 'Wird abgebrochen…' : (step.label ?? '')}
          share={step.fraction}
          isStopping={isStopped}
          onStop={() => stop(engine)}
        />
      )}
      <ErrorBanner error={error ?? null} onDismiss={() => note(engine, {})} />
    </li>
  )
}
