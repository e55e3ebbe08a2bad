import { messageOf } from '@/common/basics'
import { isSameWork } from '@/common/editing'
import type { TimelineState } from '@/common/project'
import { desktop } from '@/host/bridge'
import type { EditorAgent } from '@/making/runs'
import { lastWritten, loadProjectState, withProjectAlone } from '@/making/world/projects'
import type { ChatMessage } from '../messages'
import { type TurnChangesCard, turnCardsOf } from './cards'
import { isEqual, isSame, type Timeline, TURN_VIEW_KEYS } from './flatten'
import { reverseTurn } from './reverse'
import { readTimeline, saveEditor, type TurnApi } from './snapshot'
import { editorStateOf } from './state'

export type UndoOutcome =
  | { ok: false; error: string | null }
  | {
      ok: true
      /** Later work stayed. */
      alone: boolean
      /** The requests that came after it and are not undone. */
      later: string[]
      prompt: string
      /** The editor's own undo brings it back. */
      inEditor: boolean
    }

const MOST_TRIES = 5
const WORKED_ON =
  'Mit allem, was dieser Schritt geändert hat, hast du selbst weitergearbeitet, während er lief. Er lässt sich darum nicht allein zurücknehmen.'

/** The project as before the turn, looked at as now. A name that came from elsewhere stays. */
function wholeReset(before: Timeline, after: Timeline | null, current: Timeline): Timeline {
  const keeps = [
    ...TURN_VIEW_KEYS,
    ...(!after || isEqual(before.projectName, after.projectName) ? ['projectName'] : []),
  ]
  const kept = keeps.filter((key) => key in current).map((key) => [key, current[key]])
  return { ...before, ...Object.fromEntries(kept) }
}

interface UndoRequest {
  card: TurnChangesCard
  messages?: readonly ChatMessage[]
  agent?: EditorAgent | null
  api?: TurnApi
}

/** Takes a turn back: alone when nothing later depends on it, else together with all that came after. */
export async function undoTurnCard({
  card,
  messages = [],
  agent = null,
  api = desktop(),
}: UndoRequest): Promise<UndoOutcome> {
  const { projectPath, version } = card.snapshot
  const cards = turnCardsOf(messages)
  const later = cards.slice(cards.findIndex(({ id }) => id === card.id) + 1)
  const afterVersion = card.after ?? later[0]?.snapshot.version

  /** The timeline without the turn. */
  async function plan(): Promise<{ timeline: Timeline; alone: boolean }> {
    const [before, current, then] = await Promise.all([
      readTimeline(api, projectPath, version),
      readTimeline(api, projectPath),
      afterVersion ? readTimeline(api, projectPath, afterVersion).catch(() => null) : undefined,
    ])
    const after = then === undefined ? current : then
    if (card.after && after && isSame(before, after)) throw new Error(WORKED_ON)
    const reversal = after && reverseTurn({ before, after, current })
    return reversal?.dependent.length === 0
      ? { timeline: reversal.timeline, alone: true }
      : { timeline: wholeReset(before, after, current), alone: false }
  }

  async function inEditor(editor: EditorAgent): Promise<boolean> {
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const seen = editor.state()
      await saveEditor(editor)
      const { timeline, alone } = await plan()
      // An edit made meanwhile would be lost.
      if (!isSameWork(seen, editor.state())) continue
      editor.apply([{ type: 'RESTORE_FULL_STATE', payload: editorStateOf(timeline, editor.state()) }], {
        by: 'assistant',
        label: 'KI-Schritt zurückgenommen',
      })
      void editor.save()
      return alone
    }
    throw new Error('Das Projekt wird gerade bearbeitet. Bitte versuch es gleich noch einmal.')
  }

  const onDisk = () =>
    withProjectAlone(projectPath, async () => {
      const { timeline, alone } = await plan()
      const saved = await api.timelineAPI.save(projectPath, timeline as unknown as TimelineState, true)
      if (!saved.success) throw new Error(saved.error || 'Die Timeline konnte nicht gespeichert werden.')
      const now = await loadProjectState(projectPath, api).catch((error) =>
        console.warn('[turnUndo] The saved project could not be read again:', error),
      )
      if (now) lastWritten.set({ projectPath, state: now.state })
      return alone
    })

  try {
    return {
      ok: true,
      alone: await (agent ? inEditor(agent) : onDisk()),
      later: later.filter(({ undone, prompt }) => !undone && prompt).map(({ prompt }) => prompt),
      prompt: card.prompt,
      inEditor: agent !== null,
    }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}
