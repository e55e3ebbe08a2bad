import type { SaveRef } from '@/making/chat/saved'
import { Icon, IconButton, useLoaded } from '@/ui/shell/kit'
import { resolveSaveRef } from './older'
import { failedToSave } from './saveNow'
import { useSaveStyle } from './useSaved'

function lookOf({ item, saving, error }: ReturnType<typeof useSaveStyle>, { kind }: SaveRef) {
  if (item) return { title: 'Gespeichert — liegt im Dashboard unter „Gespeichert“', icon: 'bookmark_added' }
  if (saving) return { title: 'Wird gespeichert…', icon: 'progress_activity' }
  if (error) return { title: failedToSave(error), icon: 'error' }
  return { title: `${kind === 'editing_plan' ? 'Schnittplan' : 'Analyse'} speichern`, icon: 'bookmark_add' }
}

/** Keeps what a step of a run found or planned. A step whose run nobody knows has no button. */
export function SavePlanButton({ saveRef }: { saveRef: SaveRef }) {
  const { requestId, part, lookupByPlan } = saveRef
  const find = () => resolveSaveRef(saveRef).catch(() => null)
  const found = useLoaded(find, [requestId, part, lookupByPlan?.planText].join()) ?? null
  // Its project and its film may have come since.
  const saving = useSaveStyle(found && { ...saveRef, requestId: found.requestId })
  if (!found) return null

  const { title, icon } = lookOf(saving, found)
  return (
    <IconButton
      size="xs"
      title={title}
      disabled={saving.saving || saving.item !== null}
      onClick={() => void saving.save()}
    >
      <Icon name={icon} size={16} className={saving.saving ? 'animate-spin' : ''} />
    </IconButton>
  )
}
