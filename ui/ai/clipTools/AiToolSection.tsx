import type { ReactNode } from 'react'
import { isOfClip } from '@/common/project'
import { SearchableSection } from '@/ui/editor/kit'
import { IconButton, PlainButton, SmallButton, Spinner } from '@/ui/shell/kit'
import type { AiJob } from './job'

interface AiToolSectionProps {
  title: string
  icon: string
  job: AiJob
  clipId: string
  hasResult: boolean
  /** It can make a further result beside that, such as one in another language. */
  again?: boolean
  /** Why it can't be started. */
  blockedReason: string | null
  onStart: () => void
  onDelete: () => void
  leading?: ReactNode
  children?: ReactNode
}

/** A tool that sends the clip somewhere and brings something back. */
export function AiToolSection(props: AiToolSectionProps) {
  const { title, icon, job, clipId, hasResult, again, blockedReason, onStart, onDelete, leading, children } =
    props
  const isOwn = isOfClip(clipId, job.clipId)
  const isRunning = job.running && isOwn
  const reason = blockedReason ?? (job.running && !isOwn ? 'Ein anderer Clip wird gerade verarbeitet' : null)
  const percent = Math.round(job.progress)
  const button = isRunning ? (
    <IconButton
      icon="stop"
      size="xs"
      danger
      active
      title={`${title} stoppen (${percent}%)`}
      aria-label={`${title} stoppen`}
      onClick={job.cancel}
    />
  ) : (
    <>
      {(again || !hasResult) && (
        <IconButton
          icon="play_arrow"
          size="xs"
          disabled={reason !== null}
          title={reason ?? `${title} starten`}
          aria-label={`${title} starten`}
          onClick={onStart}
        />
      )}
      {hasResult && (
        <IconButton icon="delete" size="xs" danger title={`${title}-Ergebnis entfernen`} onClick={onDelete} />
      )}
    </>
  )
  return (
    <SearchableSection
      title={title}
      icon={icon}
      actions={
        <>
          {leading}
          {button}
        </>
      }
    >
      {isRunning && (
        <p role="status" className="flex items-center gap-2 text-muted text-xs">
          <Spinner inline size={13} />
          {job.phase || 'Läuft'}… {percent}%
        </p>
      )}
      {!isRunning && !hasResult && reason && <p className="text-muted text-xs">{reason}</p>}
      {children}
    </SearchableSection>
  )
}

export const ResultNote = ({ children, onRedo }: { children: ReactNode; onRedo?: () => void }) => (
  <div className="rounded-lg bg-surface-3 p-2 text-xs">
    {children}
    {onRedo && (
      <PlainButton onClick={onRedo} className="mt-1 block text-accent hover:underline">
        Neu generieren
      </PlainButton>
    )}
  </div>
)

export const AddToTimelineButton = ({ onClick }: { onClick: () => void }) => (
  <SmallButton className="w-full" onClick={onClick}>
    Zur Timeline hinzufügen
  </SmallButton>
)
