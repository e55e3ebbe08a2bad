import { useEffect, useState } from 'react'
import type { DuzOrigin } from '@/common/project'
import { useEditor, useEditorView, useStoreSelector } from '@/ui/editor/state'
import { cx, Icon, SmallButton, Spinner, VideoLightbox } from '@/ui/shell/kit'
import { isAtWork, type RenderJob, rendersOf } from './render'

interface DuzRenderBarProps {
  onBackToDashboard: () => void
}

/** Says of a project that the editing backend made it, and sends it back there for a new film. */
export function DuzRenderBar(props: DuzRenderBarProps) {
  const origin = useEditorView((view) => view.projectManifest?.duz_origin)
  return origin?.duz_project_id ? (
    <Bar key={String(origin.duz_project_id)} origin={origin} {...props} />
  ) : null
}

function Bar({ origin, onBackToDashboard }: DuzRenderBarProps & { origin: DuzOrigin }) {
  const editor = useEditor()
  const name = useEditorView((view) => view.projectManifest?.name)
  const id = origin.duz_external_id || String(origin.duz_project_id)
  return (
    <section
      aria-label="DUZ Projekt"
      className="flex h-11 shrink-0 items-center gap-3 border-line border-b bg-surface-1 px-3 text-[13px]"
    >
      <Icon name="cloud" className="text-accent" />
      <span className="font-semibold whitespace-nowrap">DUZ Projekt</span>
      <span className="min-w-0 truncate text-muted" title={origin.instruction ?? undefined}>
        {`${name || id} · ${id}`}
      </span>
      <span className="flex-1" />
      {origin.mode === 'output' ? (
        <SmallButton
          variant="primary"
          title="Das Backend kennt von diesem Projekt nur das fertige Video: Gerendert wird es hier"
          onClick={() => editor.setShowExportDialog(true)}
        >
          Neu rendern
        </SmallButton>
      ) : (
        <RenderControls origin={origin} title={name || id} />
      )}
      <SmallButton variant="ghost" title="Zurück zum Dashboard" onClick={onBackToDashboard}>
        Zurück zum Dashboard
      </SmallButton>
    </section>
  )
}

function RenderControls({ origin, title }: { origin: DuzOrigin; title: string }) {
  const editor = useEditor()
  const renders = rendersOf(origin)
  useEffect(() => void renders.resume(), [renders])
  const job = useStoreSelector(renders.job)
  const [isWatching, setWatching] = useState(false)
  const works = isAtWork(job)
  return (
    <>
      <JobChip {...job} />
      {job.film && (
        <SmallButton onClick={() => setWatching(true)}>
          <Icon name="play_arrow" size={16} />
          Neues Video ansehen
        </SmallButton>
      )}
      <SmallButton
        variant="primary"
        loading={works}
        title="Recipe ans Backend senden und neu rendern"
        onClick={() => void renders.render(editor, origin)}
      >
        {works ? 'Rendere…' : 'Speichern & Neu rendern'}
      </SmallButton>
      {isWatching && job.film && (
        <VideoLightbox src={job.film} title={title} onClose={() => setWatching(false)} />
      )}
    </>
  )
}

function JobChip({ status, progress, error }: RenderJob) {
  if (status === 'idle') return null
  const text = {
    submitting: 'Hochladen…',
    queued: 'In Warteschlange…',
    running: `Rendere ${Math.round(progress * 100)}%`,
    completed: 'Fertig',
    failed: error || 'Fehlgeschlagen',
  }[status]
  const isOver = status === 'completed' || status === 'failed'
  return (
    <span
      role={status === 'failed' ? 'alert' : 'status'}
      title={status === 'failed' ? text : undefined}
      className={cx(
        'flex min-w-0 items-center gap-1.5 text-xs',
        status === 'failed' ? 'text-error' : 'text-muted',
      )}
    >
      {isOver ? (
        <Icon name={status === 'completed' ? 'check' : 'error'} size={16} />
      ) : (
        <Spinner inline size={12} />
      )}
      <span className="truncate">{text}</span>
    </span>
  )
}
