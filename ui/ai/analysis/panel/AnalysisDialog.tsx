/*
 * Shows the analysis of one medium: setup, choice of thoroughness, progress and the resulting
 * report. The state of a run is kept outside the component under the medium's id, so closing the
 * dialog doesn't lose it. The dialog loads an earlier analysis, asks the bridge what the runtime
 * can do, and from both decides which parts to show. An existing record stays visible while a new
 * analysis runs.
 */
import { Fragment, useCallback, useEffect, useMemo, useState } from 'react'
import type { AnalysisRuntime, Vdm2Record } from '@/common/analysis'
import { messageOf } from '@/common/basics'
import type { MediaItem } from '@/common/project'
import { type AnalysisPreset, analysisBridge, buildMarkdownReport, gigabytes } from '@/making/analysis'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor } from '@/ui/editor/state'
import {
  Button,
  DialogFooter,
  ErrorBanner,
  Modal,
  ProgressBar,
  SegmentedControl,
  Spinner,
  Toggle,
} from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { tellRefusal } from '@/ui/shell/toast'
import { chosenMedium } from '../chosen'
import { findingsOf } from './findings'
import { loadEarlierAnalysis, startAnalysis, stopAnalysis, useAnalysisRun, watchAnalysis } from './runs'
import { SaveAnalysis } from './SaveAnalysis'
import { Setup } from './Setup'

const PRESETS: readonly { value: AnalysisPreset; label: string; title: string }[] = [
  { value: 'fast', label: 'Schnell', title: 'Schnitte, Farben, Kamera, Schärfe und Ton' },
  { value: 'balanced', label: 'Gründlich', title: 'Dazu Menschen, Dinge, Gesichter und Schrift' },
  {
    value: 'exhaustive',
    label: 'Sehr gründlich',
    title: 'Menschen, Dinge und Schrift in doppelt so vielen Bildern',
  },
]

/**
 * A cancelled run still has a record, so its partial findings are shown below a warning.
 */
const Report = ({ record }: { record: Vdm2Record }) => {
  // Progress renders the dialog again and again, and this report with it. The memo spares building
  // the text each time, as long as the record remains the same object.
  const text = useMemo(() => buildMarkdownReport(record, { toc: false, includeEmpty: false }), [record])
  const findings = useMemo(() => findingsOf(record), [record])
  return (
    <div className="flex max-h-[60vh] flex-col gap-4 overflow-y-auto pr-2 text-[13px]">
      {record.run?.cancelled && (
        <p className="text-warning">Die Analyse wurde abgebrochen. Hier steht, was sie bis dahin fand.</p>
      )}
      <dl className="grid grid-cols-[max-content_1fr] gap-x-6 gap-y-2">
        {findings.map(([name, found]) => (
          <Fragment key={name}>
            <dt className="text-muted">{name}</dt>
            <dd className="line-clamp-6 select-text wrap-anywhere">{found}</dd>
          </Fragment>
        ))}
      </dl>
      <details>
        <summary className="cursor-pointer text-muted hover:text-text">
          Vollständiger Bericht mit allen Messwerten (englisch)
        </summary>
        <Markdown text={text} />
      </details>
    </div>
  )
}

export function AnalysisDialog({ onClose }: DialogProps) {
  // Read once, when the dialog mounts: a later change of the shared variable doesn't swap the
  // medium under an open dialog. This is why the menu must set it first.
  const [item] = useState(() => chosenMedium.item)
  return item && <MediumAnalysis item={item} onClose={onClose} />
}

/**
 * Split from the dialog so that its hooks can rely on a medium that is not null.
 */
function MediumAnalysis({ item, onClose }: DialogProps & { item: MediaItem }) {
  const { view } = useEditor()
  const projectPath = view.get().currentProjectPath
  const run = useAnalysisRun(item.id)
  // Setup has no picker for this, so a start from there uses the default unless something else was
  // chosen before.
  const [preset, setPreset] = useState<AnalysisPreset>('balanced')
  const [loadsSpeech, setLoadsSpeech] = useState(false)
  // Null until the bridge has answered. Until then the start button is disabled, and a spinner
  // shows unless there is a problem or a run is under way.
  const [runtime, setRuntime] = useState<AnalysisRuntime | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  // Its identity never changes, so the effect below runs again only when the run's status changes.
  // Setup calls it, too, after the user has changed something about Python. A failure is kept as
  // the problem to show and doesn't reject.
  const look = useCallback(async () => {
    try {
      setRuntime((await analysisBridge().status()).runtime)
    } catch (error) {
      setProblem(messageOf(error))
    }
  }, [])
  // The void keeps the promise from being returned to React, which would take it for a cleanup
  // function.
  useEffect(() => void loadEarlierAnalysis(item, projectPath), [item, projectPath])
  // After an analysis, too: it may have loaded something.
  useEffect(() => {
    // Skipped only while running, so it asks at mount, when stopping begins and when the run has
    // ended.
    if (run.status !== 'running') void look()
  }, [look, run.status])

  // What watchAnalysis returns is handed to React as the cleanup, which runs when the dialog
  // closes or the medium changes.
  useEffect(() => watchAnalysis(item.id), [item.id])

  // Serves the first analysis, a repeated one and the install button in Setup: loading what is
  // missing is part of the same call.
  const start = () => void startAnalysis(item, projectPath, { preset, loadsSpeech })
  // Stopping counts as busy, so no new run can be started from here until the old one has ended;
  // the cancel button is then shown but disabled.
  const isBusy = run.status === 'running' || run.status === 'stopping'
  // Zero stands in while the runtime is unknown, which also hides the speech toggle. With 100
  // bytes to load and 50 for speech, Setup is given 150 when the toggle is on and 100 when it is
  // off.
  const { downloadBytes = 0, speechBytes = 0 } = runtime ?? {}
  // As a constant of its own it stays narrowed to a string inside the click handler.
  const { reportPath } = run
  return (
    <Modal
      title="Videoanalyse"
      subtitle={item.name}
      icon="query_stats"
      width={run.record ? 760 : 520}
      onClose={onClose}
      footer={
        <DialogFooter>
          {run.record && !isBusy && item.type === 'video' && <SaveAnalysis item={item} record={run.record} />}
          {reportPath && (
            <Button
              variant="ghost"
              size="md"
              onClick={() => void tellRefusal(globalThis.desktopApi?.shell.openPath(reportPath))}
            >
              Bericht als Datei öffnen
            </Button>
          )}
          {isBusy ? (
            <Button size="md" disabled={run.status === 'stopping'} onClick={() => stopAnalysis(item.id)}>
              Abbrechen
            </Button>
          ) : (
            <Button size="md" disabled={!runtime?.isReady} onClick={start}>
              {run.record ? 'Neu analysieren' : 'Analysieren'}
            </Button>
          )}
        </DialogFooter>
      }
    >
      <div className="flex flex-col items-stretch gap-4">
        <ErrorBanner error={run.error ?? problem} />
        {!runtime && !problem && !isBusy && <Spinner />}
        {runtime && !runtime.isReady && !isBusy && (
          <Setup
            runtime={runtime}
            downloadBytes={downloadBytes + (loadsSpeech ? speechBytes : 0)}
            onInstall={start}
            onChanged={look}
          />
        )}
        {runtime?.isReady && !isBusy && (
          <div>
            <SegmentedControl
              value={preset}
              options={PRESETS}
              onChange={setPreset}
              ariaLabel="Gründlichkeit"
              className="[&>button]:flex-auto"
            />
          </div>
        )}
        {speechBytes > 0 && !isBusy && (
          <Toggle
            label={`Auch Gesprochenes mitschreiben (lädt einmalig ${gigabytes(speechBytes)})`}
            checked={loadsSpeech}
            onChange={setLoadsSpeech}
          />
        )}
        {isBusy && (
          <div className="flex flex-col gap-2 text-[13px]" aria-live="polite">
            <span>{run.words}</span>
            <ProgressBar value={run.progress} label="Analyse" />
            <span className="text-xs text-muted">
              Du kannst weiterarbeiten: Die Analyse läuft im Hintergrund.
            </span>
          </div>
        )}
        {run.record && <Report record={run.record} />}
      </div>
    </Modal>
  )
}
