import { expect, test } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { mendTimeline, timelineStateOf } from '@/common/project'
import { type Change, clipsInWork, isIntact, remoteChange, sharedChange, sharedContent, withEdit } from '.'

/** The same numbers each time. */
function dice(seed: number) {
  let state = seed
  return (sides: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return Math.floor((state / 2 ** 31) * sides)
  }
}
type Roll = ReturnType<typeof dice>

const JUNK = [null, 7, -1, 1e300, '', 'x', true, [], [null], {}, { id: 'a' }, [{ id: 'a' }], { to: null }]

/** Somewhere in the project, by its own names, something of any kind. */
function randomChange(value: unknown, roll: Roll): Change {
  const parts = Array.isArray(value)
    ? value.map((item): [string, unknown] => [String(item?.id), item])
    : Object.entries(Object(value))
  const kind = roll(10)
  const [name, inner] = parts[roll(parts.length)] ?? ['neu', null]
  if (kind === 0 || parts.length === 0) return { to: JUNK[roll(JUNK.length)] }
  if (kind === 1) return { removed: [name] }
  if (kind === 2) return { order: JUNK[roll(JUNK.length)] as string[] }
  return { inside: { [name]: randomChange(inner, roll) } }
}

const film = project(
  [track('v', [clip('a', 0, 4, { mediaId: 'm' }), clip('b', 4, 4)]), track('t', [clip('c', 1, 2)])],
  { media: [{ id: 'm', name: 'm', type: 'video', path: '/Film/assets/m.mp4', duration: 10 }] },
)

test('of 10,000 random edits only those are taken after which the film opens whole', () => {
  const roll = dice(7)
  const counts = { taken: 0, refused: 0 }
  let state = film
  for (let at = 0; at < 10_000; at++) {
    const content = sharedContent(state)
    const edit = randomChange(content, roll)
    try {
      clipsInWork(edit)
      const edited = withEdit(content, edit)
      if (!isIntact(content, edited)) throw new Error('refused')
    } catch {
      counts.refused++
      continue
    }
    counts.taken++
    const difference = sharedChange(content, withEdit(content, edit), '/Film')
    const next = difference ? remoteChange(state, difference)(state) : state
    const saved = JSON.parse(JSON.stringify(timelineStateOf(next)))
    expect(mendTimeline(saved), JSON.stringify(edit)).toMatchObject({ losses: {}, isWhole: true })
    const clips = next.compositions.flatMap(({ tracks }) => tracks.flatMap((one) => one.clips))
    state = clips.length < 3 ? film : next
  }
  expect(Math.min(counts.taken, counts.refused)).toBeGreaterThan(1000)
})
