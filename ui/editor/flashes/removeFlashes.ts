import { messageOf } from '@/common/basics'
import { cutsOnShotsActions, type EditorAction, noFlashActions, syncedReducer } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { desktop } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'

interface Project {
  getState(): EditorState
  apply(actions: readonly EditorAction[], options?: { label?: string }): void
}

const counted = (count: number, one: string, many: string) => (count === 1 ? `1 ${one}` : `${count} ${many}`)

let isBusy = false

/** Moves cuts onto the shot changes beside them and takes out what still only flashes up; one step. */
export async function removeFlashes({ getState, apply }: Project): Promise<void> {
  if (isBusy) return
  isBusy = true
  try {
    const before = getState()
    const { shotStarts } = desktop().ffmpegEncodeAPI
    const cuts = await cutsOnShotsActions(before, { shotStarts })
    if (getState().tracks !== before.tracks) {
      globalToast.info('Die Timeline hat sich inzwischen geändert. Bitte versuch es noch einmal.')
      return
    }
    const flashes = noFlashActions(cuts.actions.reduce(syncedReducer, before))
    const actions = [...cuts.actions, ...flashes.actions]
    if (actions.length === 0) return void globalToast.info('Keine Blitzer gefunden: Alle Schnitte sitzen.')
    apply(actions, { label: 'Blitzer entfernt' })
    const told = [
      cuts.moved.length > 0 &&
        `${counted(cuts.moved.length, 'Schnitt liegt', 'Schnitte liegen')} jetzt auf dem Bildwechsel`,
      flashes.removed.length > 0 && `${counted(flashes.removed.length, 'Blitzer', 'Blitzer')} entfernt`,
    ]
    globalToast.success(`${told.filter(Boolean).join(', ')}.`)
  } catch (error) {
    globalToast.error(`Die Schnitte konnten nicht geprüft werden: ${messageOf(error)}`)
  } finally {
    isBusy = false
  }
}
