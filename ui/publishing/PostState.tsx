import { desktop } from '@/host/bridge'
import { Icon, SmallButton, WorkProgress } from '@/ui/shell/kit'
import { tellRefusal } from '@/ui/shell/toast'
import { uploadProgressText, visibilityLabel } from './platforms'
import { cancelPost, type Post } from './posts'

/** How far a film is on its way, or what became of it. */
export function PostState({ post }: { post: Post }) {
  const { status, progress, result, error } = post
  if (status === 'waiting' || status === 'posting')
    return (
      <WorkProgress
        text={status === 'waiting' ? 'Wartet auf das Video davor…' : uploadProgressText(progress)}
        share={status === 'waiting' ? 0 : progress.phase ? null : progress.sent / progress.total || null}
        onStop={() => cancelPost(post)}
      />
    )
  if (status === 'cancelled') return <p className="text-[13px] text-muted">Abgebrochen.</p>
  if (status === 'failed')
    return (
      <p role="alert" className="select-text text-[13px] text-error wrap-anywhere">
        {error}
      </p>
    )
  const { pending, visibility, note, url } = result!
  return (
    <div role="status" className="flex flex-col items-start gap-2 rounded-lg bg-text/5 p-3 text-[13px]">
      <p className="flex items-center gap-2">
        <Icon name="check_circle" className="text-success" />
        {pending ? 'Hochgeladen — die Plattform verarbeitet das Video noch.' : 'Gepostet.'}
        {visibility && ` Sichtbarkeit: ${visibilityLabel(visibility)}.`}
      </p>
      {note && <p className="text-muted text-xs">{note}</p>}
      {url && (
        <SmallButton onClick={() => void tellRefusal(desktop().social.open(url))}>
          Im Browser öffnen
        </SmallButton>
      )}
    </div>
  )
}
