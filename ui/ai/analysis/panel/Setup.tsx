/*
 * Shown in place of the analysis options when Python with OpenCV is missing. It offers a command
 * to copy on Linux, another search, the choice of a different Python and, where the runtime allows
 * it, a download. It doesn't know itself whether any of this worked: the parent looks again and
 * stops rendering it once the runtime is ready.
 */
import type { AnalysisRuntime } from '@/common/analysis'
import { orThrow } from '@/common/results'
import { analysisBridge, gigabytes } from '@/making/analysis'
import { Button, CopyButton, ErrorBanner, useTask } from '@/ui/shell/kit'

const PACKAGES = 'sudo apt install python3-opencv'

interface SetupProps {
  runtime: AnalysisRuntime
  /** With all that was chosen. */
  downloadBytes: number
  /**
   * The parent passes its start function, so this begins an analysis with the current choices.
   */
  onInstall: () => void
  /**
   * Must settle only after the runtime was looked up again, since the message of lookAgain follows
   * it.
   */
  onChanged: () => Promise<void>
}

/** What is missing for the analysis, and the ways to get it. */
export function Setup({ runtime, downloadBytes, onInstall, onChanged }: SetupProps) {
  const { error, setError, run } = useTask()
  // The message is set after the search whatever it found. After a success the parent has a ready
  // runtime and removes this component, so the user sees it only when something is still missing.
  const lookAgain = () => run(onChanged).then(() => setError('Python mit OpenCV fehlt noch immer.'))
  // The runtime is looked up again only after a truthy answer. If orThrow throws, the task fails
  // before that.
  const choose = () => run(async () => orThrow(await analysisBridge().choosePython()) && onChanged())
  return (
    <div className="flex flex-col gap-3 text-[13px]">
      <p>Für die Analyse fehlt Python mit OpenCV auf diesem Computer.</p>
      {globalThis.desktopApi?.platform === 'linux' && (
        <div className="flex flex-col gap-1">
          <span className="text-muted">Unter Debian und Ubuntu im Terminal:</span>
          <div className="flex items-center gap-2">
            <code className="min-w-0 flex-1 rounded bg-text/6 px-2 py-1 select-text">{PACKAGES}</code>
            <CopyButton text={PACKAGES} />
          </div>
        </div>
      )}
      <ErrorBanner error={error} onDismiss={() => setError('')} />
      <div className="flex flex-wrap gap-2">
        <Button variant="ghost" onClick={() => void lookAgain()}>
          Erneut suchen
        </Button>
        <Button variant="ghost" onClick={() => void choose()}>
          Anderes Python wählen…
        </Button>
        {runtime.installable && <Button onClick={onInstall}>Jetzt laden ({gigabytes(downloadBytes)})</Button>}
      </div>
    </div>
  )
}
