import { useState } from 'react'
import { messageOf } from '@/common/basics'
import { formatGigabytes, providerLabel } from '@/common/voices'
import { Button, ErrorBanner, Icon, ProgressBar } from '@/ui/shell/kit'
import { type InstallStep, install, type LocalEngine, type LocalVoiceProbe } from '../localVoices'

interface EngineRowProps {
  engine: LocalEngine
  probe: LocalVoiceProbe
  onChanged: () => void
}

/** One family of free voices: whether it speaks, or what setting it up takes. */
export function EngineRow({ engine, probe, onChanged }: EngineRowProps) {
  const [step, setStep] = useState<InstallStep | null>(null)
  const [error, setError] = useState<string | null>(null)
  const state = probe.models[engine]
  const setUp = async () => {
    setError(null)
    setStep({})
    try {
      await install(engine, { onProgress: (next) => next.phase !== 'log' && setStep(next) })
      onChanged()
    } catch (problem) {
      setError(messageOf(problem))
    }
    setStep(null)
  }
  return (
    <li className="flex flex-col gap-1 text-xs">
      <div className="flex min-h-8 items-center gap-2">
        <span className="min-w-0 flex-1 truncate">{providerLabel(engine)}</span>
        {state?.ready ? (
          <span className="flex items-center gap-1 text-muted">
            <Icon name="check" size={14} /> bereit
          </span>
        ) : (
          <Button
            variant="ghost"
            loading={step !== null}
            disabled={state?.installable === false}
            title={state?.installable === false ? probe.reason : undefined}
            onClick={() => void setUp()}
          >
            Einrichten ({formatGigabytes(state?.approxBytes)})
          </Button>
        )}
      </div>
      {step && (
        <>
          <ProgressBar value={step.fraction} label={`${providerLabel(engine)} einrichten`} />
          <span className="truncate text-muted">{step.label}</span>
        </>
      )}
      <ErrorBanner error={error} onDismiss={() => setError(null)} />
    </li>
  )
}
