import { type MouseEvent, useState } from 'react'
import { inWords } from '@/common/reasons'
import type { SaveRef } from '@/making/chat/saved'
import { Icon, IconButton, useLoaded } from '@/ui/shell/kit'
import { resolveSaveRef } from './older'
import { failedToSave, saveNow } from './saveNow'
import { useSavedFor } from './useSaved'

type State = 'idle' | 'saving' | 'saved' | { error: string }

function lookOf(state: State, { kind }: SaveRef): { title: string; icon: string } {
  if (state === 'idle') {
    const what = kind === 'editing_plan' ? 'Schnittplan' : 'Analyse'
    return { title: `${what} speichern`, icon: 'bookmark_add' }
  }
  if (state === 'saving') return { title: 'Wird gespeichert…', icon: 'progress_activity' }
  if (state === 'saved')
    return { title: 'Gespeichert — liegt im Dashboard unter „Gespeichert“', icon: 'bookmark_added' }
  return { title: failedToSave(state.error), icon: 'error' }
}

/** Keeps what a step of a run found or planned. A step whose run nobody knows has no button. */
export function SavePlanButton({ saveRef }: { saveRef: SaveRef }) {
  const [work, setWork] = useState<State>('idle')
  const { requestId, part, lookupByPlan } = saveRef
  const find = () => resolveSaveRef(saveRef).catch(() => null)
  const found = useLoaded(find, [requestId, part, lookupByPlan?.planText].join()) ?? null
  const isSaved = useSavedFor(found) !== null
  if (!found) return null

  const save = async (event: MouseEvent) => {
    event.stopPropagation()
    setWork('saving')
    // Its project and its film may have come since.
    await saveNow({ ...saveRef, requestId: found.requestId }).then(
      () => setWork('saved'),
      (error) => setWork({ error: inWords(error) }),
    )
  }
  const state = isSaved ? 'saved' : work
  const { title, icon } = lookOf(state, found)
  return (
    <IconButton size="xs" title={title} disabled={state === 'saving' || state === 'saved'} onClick={save}>
      <Icon name={icon} size={16} className={state === 'saving' ? 'animate-spin' : ''} />
    </IconButton>
  )
}
