import { useSyncExternalStore } from 'react'
import { featuresWith } from '@/ui/editor/features'
import { useEditor, useStoreSelector } from '@/ui/editor/state'
import { cx, Icon } from '@/ui/shell/kit'
import { useSession } from '../session/context'

/** Tells without a word whether the work is safe. */
export function SaveState() {
  const { subscribe } = useEditor()
  const { saver } = useSession()
  const saving = useStoreSelector(saver.status, (status) => status.saving)
  const savedAt = useStoreSelector(saver.status, (status) => status.savedAt)
  const failure = useStoreSelector(saver.status, (status) => status.failure)
  const dirty = useSyncExternalStore(subscribe, saver.isDirty)
  const [icon, title] = saving
    ? ['sync', 'Wird gespeichert…']
    : dirty
      ? failure
        ? ['alertTriangle', failure]
        : ['edit', 'Änderungen noch nicht gespeichert']
      : ['check', savedAt ? `Gespeichert um ${new Date(savedAt).toLocaleTimeString('de-DE')}` : 'Gespeichert']
  return (
    <>
      <span
        role="status"
        title={title}
        aria-label={title}
        className={cx('flex px-1', failure && dirty ? 'text-error' : 'text-muted')}
      >
        <Icon name={icon} size={14} />
      </span>
      {featuresWith('SaveNote').map(({ id, SaveNote }) => (
        <SaveNote key={id} />
      ))}
    </>
  )
}
