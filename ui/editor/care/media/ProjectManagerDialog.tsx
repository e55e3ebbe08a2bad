/*
 * Runs three jobs on the project's media: copying outside files into its folder, making light
 * copies of its videos, and packing it all into a ZIP. Each goes through `run`, which provides the
 * abort signal and the progress report and turns errors into a message. A non-null `percent` means
 * that a job is running; it locks the buttons, the tabs and the closing of the dialog. The message
 * outlives the job, so its result stays readable until another tab or job replaces it.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { doEach } from '@/common/async'
import { counted, firstOf } from '@/common/basics'
import { asFolderName } from '@/common/names'
import { neededMedia } from '@/common/project'
import { inWords } from '@/common/reasons'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { externalMedia, gather, missingMedia } from '@/ui/editor/media'
import { useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { whileAtWork } from '@/ui/projects'
import { Button, Modal, UnderlineTabs, WorkProgress } from '@/ui/shell/kit'
import { makeProxy } from './autoProxies'

/**
 * The keys are compared with `tab` below to pick the content, so both must change together.
 */
export const PROJECT_MANAGER_ACTIONS = [
  { key: 'consolidate', label: 'Zusammenführen' },
  { key: 'transcode', label: 'Transcodieren' },
  { key: 'archive', label: 'Archivieren' },
]

const Fact = ({ label, title, children }: { label: string; title?: string; children: ReactNode }) => (
  <div className="flex h-8 items-center justify-between gap-4 border-line border-b text-[13px]">
    <span className="text-muted">{label}</span>
    <span className="truncate" title={title}>
      {children}
    </span>
  </div>
)

/**
 * Parts that are false or empty are left out, so callers can write conditions straight into the
 * message.
 */
type Report = (percent: number, ...message: (string | false)[]) => void

/** Looks after the project's media as files. */
export function ProjectManagerDialog({ onClose }: DialogProps) {
  const editor = useEditor()
  // Compared member by member, so a new list with the same media does not render the dialog again.
  const media = useEditorSelector(neededMedia, shallowEqual)
  const folder = useEditorView((view) => view.currentProjectPath)
  const [tab, setTab] = useState('consolidate')
  const [percent, setPercent] = useState<number | null>(null)
  const [message, setMessage] = useState('')
  const external = externalMedia(media, folder)
  const videos = media.filter(({ type }) => type === 'video')
  const api = globalThis.desktopApi
  const isRunning = percent !== null

  const stop = useRef<AbortController>(null)
  // A job must not go on without its dialog, so unmounting aborts it too.
  useEffect(() => () => stop.current?.abort(), [])
  // Carries out one job from start to end. Work that returns early with setMessage leaves that
  // text standing, because the end resets just the percentage.
  const run = async (work: (report: Report, signal: AbortSignal) => Promise<void>) => {
    stop.current = new AbortController()
    const { signal } = stop.current
    const report: Report = (percent, ...message) => {
      setPercent(percent)
      setMessage(message.filter(Boolean).join(' '))
    }
    try {
      await whileAtWork(folder, () => work(report, signal))
    } catch (error) {
      // An abort may surface as an error; the signal tells it apart from a real failure, so the
      // user does not read an error for their own stop.
      setMessage(signal.aborted ? 'Abgebrochen.' : `Fehler: ${inWords(error)}`)
    } finally {
      // Runs after success, failure and stop alike; without it the dialog would stay locked.
      setPercent(null)
    }
  }

  const consolidate = () =>
    run(async (report, signal) => {
      if (!api || !folder) return setMessage('Zusammenführen ist nur in der Desktop-App möglich.')
      report(0, 'Mediendateien werden zusammengeführt…')
      // `done` counts the files gathered and `left` tells of those that were not, so one bad file
      // does not hide what was achieved.
      const { done, left } = await doEach(external, (item) => gather(api, editor, folder, item), {
        signal,
        report: (percent, name) => report(percent, `${name} wird kopiert…`),
      })
      // Gathered media have new places, which the saved project must know. This is also reached
      // after a stop, for the files copied until then.
      await editor.saveProject()
      const told = `${counted(done, 'Datei', 'Dateien')} zusammengeführt.`
      report(100, signal.aborted && 'Abgebrochen.', told, left)
    })

  const transcode = () =>
    run(async (report, signal) => {
      if (!api || !folder) return setMessage('Transcodieren benötigt die Desktop-App mit FFmpeg.')
      report(0, 'Medien werden zu Proxys transcodiert…')
      // The wishes are read once, so all videos of this run follow the same settings even if these
      // change meanwhile.
      const how = { wishes: editor.getState(), signal }
      // Takes in videos that already have a copy: makeProxy asks for a new one without checking.
      const { done, left } = await doEach(videos, (item) => makeProxy(api, folder, item, how), {
        signal,
        report: (percent, name) => report(percent, `${name} wird transcodiert…`),
      })
      // Completion is claimed if at least one copy was made or nothing was left over. With 0 done
      // and some left, the text in `left` stands alone.
      const told = signal.aborted ? 'Abgebrochen.' : (done > 0 || !left) && 'Transcodierung abgeschlossen.'
      report(100, told, left)
    })

  const archive = () =>
    run(async (report, signal) => {
      if (!api || !folder) return setMessage('Archivieren ist nur in der Desktop-App möglich.')
      // Asked before the first report, so cancelling the file dialog ends the job without showing
      // progress or touching the message.
      const targetPath = await api.dialog.saveFile({
        title: 'Als ZIP exportieren',
        defaultPath: `${asFolderName(editor.getState().projectName) || 'Projekt'}.zip`,
        filters: [{ name: 'ZIP-Archiv', extensions: ['zip'] }],
      })
      if (!targetPath) return
      report(0, 'Projektarchiv wird erstellt…')
      // Missing files do not stop the archive; they are collected here so that the closing message
      // can name them.
      const missing = await missingMedia(api, media)
      // The folder on disk is what gets packed, so without a successful save the archive would
      // hold an older state.
      if (!(await editor.saveProject())) throw new Error('Das Projekt konnte nicht gespeichert werden.')
      // Progress goes straight to the percentage, and the message reported above stays in place.
      await api.projectAPI.archive({ projectPath: folder, targetPath }, { onProgress: setPercent, signal })
      const lacks = missing.length
        ? ` Diese Medien fehlen darin, weil ihre Dateien nicht zu finden sind: ${firstOf(missing)}.`
        : ''
      report(100, `Archiv erstellt. Zum Öffnen entpackst du es und wählst darin „project.json“.${lacks}`)
    })

  // `percent` belongs to the whole dialog, so a running job disables the button whatever `isOff`
  // says.
  const action = (label: string, running: string, title: string, start: () => void, isOff: boolean) => (
    <Button title={title} disabled={isOff || isRunning} onClick={start} className="mt-4">
      {isRunning ? `${running}… ${percent}%` : label}
    </Button>
  )
  return (
    <Modal
      title="Projekt-Manager"
      icon="folder"
      size="lg"
      onClose={onClose}
      dismissible={!isRunning}
      busy={isRunning}
    >
      <UnderlineTabs
        ariaLabel="Projekt-Manager"
        tabs={PROJECT_MANAGER_ACTIONS}
        activeKey={tab}
        onChange={(key) => {
          // The message is shared by all tabs, so switching during a job would clear the text of
          // its progress.
          if (isRunning) return
          setTab(key)
          setMessage('')
        }}
      />
      <div className="pt-3">
        {tab === 'consolidate' && (
          <>
            <Fact label="Medien insgesamt">{media.length}</Fact>
            <Fact label="Externe Dateien">{external.length}</Fact>
            {action(
              'Medien zusammenführen',
              'Wird zusammengeführt',
              'Kopiert alle externen Mediendateien in den Projektordner, damit das Projekt vollständig weitergegeben werden kann',
              consolidate,
              external.length === 0,
            )}
          </>
        )}
        {tab === 'transcode' && (
          <>
            <Fact label="Videodateien">{videos.length}</Fact>
            {action(
              'Proxys erzeugen',
              'Wird transcodiert',
              'Erzeugt Proxys in niedrigerer Auflösung, damit das Schneiden flüssiger läuft',
              transcode,
              false,
            )}
          </>
        )}
        {tab === 'archive' && (
          <>
            <Fact label="Projektpfad" title={folder ?? undefined}>
              {folder ?? 'Nicht gespeichert'}
            </Fact>
            <Fact label="Mediendateien">{media.length}</Fact>
            {action(
              'Als ZIP exportieren',
              'Wird archiviert',
              'Packt das gesamte Projekt (Timeline + Medien) in ein tragbares ZIP-Archiv',
              archive,
              !folder,
            )}
          </>
        )}
      </div>
      {isRunning ? (
        <WorkProgress text={message} share={percent / 100} onStop={() => stop.current?.abort()} />
      ) : (
        message && (
          <p role="status" className="text-muted text-xs">
            {message}
          </p>
        )
      )}
    </Modal>
  )
}
