import { expect, test, vi } from 'vitest'
import { changeBetween, sharedChange, sharedContent } from '@/common/collaboration'
import type { ActionType } from '@/common/editing'
import { anyEdit, type Chance, chance, faultsOf, film, PAYLOADS } from '@/common/editing/anyEdit/testing'
import { clip, project, track } from '@/common/editing/testing'
import {
  clipEnd,
  clipsById,
  type EditorState,
  inTimeOrder,
  type Marker,
  sourceRange,
  type TimelineClip,
  uncutId,
  wholeCompositions,
} from '@/common/project'
import { beginAnew, contentOf, join, kept, type Person, Socket, wait, warnings } from './testing'

/** Four shots in a row. */
const row = () =>
  project(
    [
      track(
        't1',
        ['p', 'q', 'r', 's'].map((id, i) =>
          clip(id, i * 4, 4, { mediaId: 'm', ...sourceRange(10 + 10 * i, 14 + 10 * i) }),
        ),
      ),
    ],
    { media: film().media },
  )
const CUTS = /^(TRIM|RIPPLE|ROLL|SPLIT|SLIP|SLIDE)_|^(DELETE_CLIP|PRECOMPOSE_CLIPS)$/
const ALL = Object.keys(PAYLOADS) as ActionType[]
const WORLDS = [
  { start: row, edits: ALL.filter((type) => CUTS.test(type)) },
  { start: film, edits: ALL },
]

function edit({ editor }: Person, by: Chance, edits: readonly ActionType[]): string {
  if (by.below(8) === 0) {
    editor.undo()
    return 'undo'
  }
  const actions = anyEdit(editor.getState(), by, by.one(edits))
  editor.apply(actions)
  return JSON.stringify(actions)
}

class Away extends Socket {
  constructor() {
    super('ws://127.0.0.1:1')
  }
}

/** How two go on without hearing each other, and how they come together again. */
const BREAKS: Record<string, [begin: () => void, end: (people: Person[]) => unknown]> = {
  'slow lines': [
    () => Socket.all.forEach((line) => void line.pause()),
    () => Socket.all.forEach((line) => void line.resume()),
  ],
  'no line': [
    () => {
      vi.stubGlobal('WebSocket', Away)
      Socket.all.at(-1)!.terminate()
    },
    () => vi.stubGlobal('WebSocket', Socket),
  ],
  'a session that has to begin anew': [
    () => BREAKS['no line']![0](),
    async (people) => people.splice(0, 2, ...(await beginAnew(...people))),
  ],
}

const tracksOf = (state: EditorState) => wholeCompositions(state).flatMap(({ tracks }) => tracks)

/** What is seen and heard of a clip, wherever it lies. */
const lookOf = (clip?: TimelineClip) =>
  clip &&
  JSON.stringify({ ...clip, start: 0, renderedFrom: 0 }, (name, value) => {
    if (value === null || /path|url|thumbnail|originalDuration/i.test(name)) return undefined
    if (typeof value === 'number') return Math.round(value * 1e4)
    if (typeof value !== 'object') return value
    const parts = Object.entries(value).sort()
    return parts.length > 0 ? Object.fromEntries(parts) : undefined
  })

/** Gaps, and clips that lie on each other. */
const joinsOf = (state: EditorState) =>
  tracksOf(state).flatMap(({ clips }) => {
    let end = 0
    return inTimeOrder(clips).flatMap((one) => {
      const by = one.start - end
      end = Math.max(end, clipEnd(one))
      return Math.abs(by) > 1e-4 ? [by > 0 ? 'gap' : 'overlap'] : []
    })
  })

/** What one did to clips that the other left alone is lost. */
function lostOf(before: EditorState, own: readonly EditorState[], now: EditorState): string[] {
  const [was, is, ...theirs] = [before, now, ...own].map((state) => clipsById(tracksOf(state)))
  const touched = theirs.map((clips) => {
    const ids = [...was!.keys(), ...clips.keys()]
    return new Set(ids.filter((id) => lookOf(clips.get(id)) !== lookOf(was!.get(id))).map(uncutId))
  })
  return [...new Set([was, ...theirs].flatMap((clips) => [...clips!.keys()]))].filter((id) => {
    const by = touched.flatMap((ids, i) => (ids.has(uncutId(id)) ? [theirs[i]!] : []))
    return by.length < 2 && lookOf((by[0] ?? was!).get(id)) !== lookOf(is!.get(id))
  })
}

/** Chapters go along with the film. */
const untimed = ({ time: _, ...marker }: Marker) => marker

/** Notes, markers, bins and settings that only one has changed, and that are others now. */
function lostBeside(before: EditorState, own: readonly EditorState[], now: EditorState): string[] {
  const [was, is, ...theirs] = [before, now, ...own].map((state) => {
    const { compositions = [], media: _, linkedPairs: __, ...rest } = sharedContent(state)
    return {
      ...rest,
      ...Object.fromEntries(compositions.map(({ id, markers = [] }) => [id, markers.map(untimed)])),
    }
  }) as Record<string, unknown>[]
  return Object.keys({ ...was, ...theirs[0], ...theirs[1] }).filter((field) => {
    const isChanged = (one: typeof was) => changeBetween(was![field], one![field]) !== null
    const by = theirs.filter(isChanged)
    return by.length < 2 && changeBetween((by[0] ?? was!)[field], is![field]) !== null
  })
}

/** FILMS=2000 plays more of them. */
const FILMS = Number(process.env.FILMS ?? 100)
const FIRST = Number(process.env.FIRST ?? 1)

test.each(Array.from({ length: FILMS }, (_, i) => i + FIRST))(
  'whatever two do to a film at once, they have the same one, and nothing is lost without a word (%i)',
  async (seed) => {
    const by = chance(seed)
    const { start, edits } = WORLDS[seed % WORLDS.length]!
    const people = [await join('ada'), await join('ben')]
    const { editor } = people[0]!
    editor.dispatch({ type: 'RESTORE_FULL_STATE', payload: { ...editor.getState(), ...start() } })
    editor.clearHistory()
    await wait(100)
    const story: string[] = []
    for (let round = 0; round < 3; round++) {
      const before = editor.getState()
      const told = [warnings.length, kept.length]
      const way = by.one(Object.keys(BREAKS))
      const [begin, end] = BREAKS[way]!
      story.push(way)
      begin()
      await wait(100)
      for (const who of [...people, by.one(people)]) {
        story.push(`${who.name}: ${edit(who, by, edits)}`)
        await wait(600)
      }
      const own = people.map(({ editor }) => editor.getState())
      await end(people)
      await wait(40_000)
      const choice = by.one(['keep-local', 'accept-remote'] as const)
      const asked = people.filter(({ editor }) => editor.getState().conflictInfo)
      for (const { name, session } of asked) {
        story.push(`${name}: ${choice}`)
        session.resolve(choice)
        await wait(1000)
      }
      const now = editor.getState()
      const [one, other] = people.map(contentOf)
      const tale = story.join('\n')
      expect(sharedChange(one, other, '/x/Film'), tale).toBeNull()
      const known = new Set([before, ...own].flatMap((state) => [...joinsOf(state), ...faultsOf(state)]))
      expect(
        [...joinsOf(now), ...faultsOf(now)].filter((fault) => !known.has(fault)),
        tale,
      ).toEqual([])
      const words = warnings.slice(told[0]).filter((text) => !text.includes('Deine Änderungen folgen'))
      expect(
        words.filter((text) => text.includes('beschädigt')),
        tale,
      ).toEqual([])
      if (words.length + asked.length + kept.length === told[1])
        expect([...lostOf(before, own, now), ...lostBeside(before, own, now)], tale).toEqual([])
    }
  },
)
