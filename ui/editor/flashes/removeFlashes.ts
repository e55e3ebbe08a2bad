/*
 * Looks for shot changes beside the cuts of a composition, plans the moves, then plans the removal
 * of flashes on the result and applies both together before committing. A toast shows the progress
 * and carries the stop, which takes effect at the next lookup of shots.
 */
import { counted, getOrMake } from '@/common/basics'
import {
  compositionOf,
  cutsOnShotsActions,
  type EditorAction,
  noFlashActions,
  syncedReducer,
} from '@/common/editing'
import { inWords } from '@/common/reasons'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { currentProject, followProject } from '@/making/world/projects'
import { globalToast, tellWork } from '@/ui/shell/toast'

const LABEL = 'Blitzer entfernt'

let isBusy = false

/**
 * Moves cuts onto the shot changes beside them and takes out what still only flashes up; one step. It ends where it
 * began, also when another composition or project is open by then.
 */
export async function removeFlashes(): Promise<void> {
  const open = currentProject.get()
  if (isBusy || !open) return
  isBusy = true
  const { activeCompositionId } = open.state()
  const stop = new AbortController()
  const { onProgress, close } = tellWork('Die Schnitte werden geprüft…', () => stop.abort())
  const followed = await followProject(open.path, { label: LABEL })
  try {
    const { state, apply } = compositionOf(followed, activeCompositionId)
    const { shotStarts } = desktop().ffmpegEncodeAPI
    const found = new Map<string, ReturnType<typeof shotStarts>>()
    // Promises are kept by file and stretch, so a repeated look asks only for what is new. The
    // stop is checked before the cache, so known answers do not carry a stopped look further.
    const known: typeof shotStarts = (file, stretch) => {
      stop.signal.throwIfAborted()
      return getOrMake(found, JSON.stringify([file, stretch]), () => shotStarts(file, stretch))
    }
    const look = async (before = state()) => ({
      before,
      cuts: await cutsOnShotsActions(before, { shotStarts: known }, onProgress),
    })
    // Actions fit only the tracks they were worked out on, so the look is repeated until the
    // tracks are the same object before and after it.
    let { before, cuts } = await look()
    // People go on editing meanwhile.
    while (state().tracks !== before.tracks) ({ before, cuts } = await look())
    // The moves are played through the reducer first, so flashes are sought in what the cuts will
    // leave behind while the project itself is still untouched.
    const flashes = noFlashActions(cuts.actions.reduce(syncedReducer, before))
    const actions: EditorAction[] = [...cuts.actions, ...flashes.actions]
    if (actions.length === 0) {
      // Finding nothing counts only if the lookups worked: a failed one throws here and is told as
      // an error instead.
      for (const answer of found.values()) orThrow(await answer)
      return void globalToast.info('Keine Blitzer gefunden.')
    }
    apply(actions, { label: LABEL, by: 'user' })
    await followed.commit()
    const told = [
      cuts.moved.length > 0 &&
        `${counted(cuts.moved.length, 'Schnitt liegt', 'Schnitte liegen')} jetzt auf dem Bildwechsel`,
      flashes.removed.length > 0 && `${counted(flashes.removed.length, 'Blitzer', 'Blitzer')} entfernt`,
    ]
    globalToast.success(`${told.filter(Boolean).join(', ')}.`)
  } catch (error) {
    // A stop arrives here as a thrown abort and gets no message.
    if (!stop.signal.aborted)
      globalToast.error(`Die Schnitte konnten nicht geprüft werden: ${inWords(error)}`)
  } finally {
    close()
    followed.end()
    isBusy = false
  }
}
