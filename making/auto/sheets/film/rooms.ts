import { isRecord, sum } from '@/common/basics'
import type { Picture } from '@/common/media'
import { inWords } from '@/common/reasons'
import { extractModelJson } from '@/making/model'
import type { Entity, ReferenceStory } from '@/making/script'
import type { VisionServices } from '../../deps'
import { greyOutPeople, type PersonBox, ROOM_VIEW_ORDER, type RoomViewKey } from '../cut'
import type { RoomView } from '../draw/sheets'

const MOST_LOOKED_AT = 16

interface Moment {
  t: number
  boxes: readonly PersonBox[]
}

const area = ([x0, y0, x1, y1]: PersonBox) => Math.max(0, x1 - x0) * Math.max(0, y1 - y0)

const momentsOf = ({ start, end, frames = [] }: ReferenceStory['shots'][number]): Moment[] =>
  frames.length > 0
    ? frames.map(({ t, boxes }) => ({ t, boxes: Object.values(boxes) as unknown as PersonBox[] }))
    : [{ t: (start + end) / 2, boxes: [] }]

/** One moment of each shot, those with the fewest people and faces first. */
const emptiestShotFrames = (
  { shots }: Pick<ReferenceStory, 'shots'>,
  { count }: { count: number },
): Moment[] =>
  shots
    .filter(({ size }) => size !== 'ECU')
    .map((shot) => ({
      moment: momentsOf(shot).reduce((best, one) =>
        sum(one.boxes.map(area)) < sum(best.boxes.map(area)) ? one : best,
      ),
      faces: sum(Object.values(shot.faces ?? {})),
    }))
    .sort((a, b) => a.faces - b.faces)
    .slice(0, count)
    .map(({ moment }) => moment)

const sameRoomQuestion = ({ name }: Pick<Entity, 'name'>): string =>
  [
    `Picture 1 shows THE PLACE of a film: ${name || 'the main place'}. Picture 2 is another frame of the film.`,
    'Does picture 2 show the SAME place — the same architecture, walls, floor and windows, not another place — as a wide or medium view of the room, not a close-up of one face or one thing?',
    'If so, which way does its camera look compared with picture 1: "same" (about the same direction), "opposite" (the other way, back toward where picture 1 was taken), "left" (toward the left side) or "right" (toward the right side)?',
    'Answer as strict JSON: {"same_place": true or false, "room_view": true or false, "direction": "same", "opposite", "left" or "right"}',
  ].join('\n')

interface RoomQuestion {
  story: ReferenceStory
  place: Pick<Entity, 'id' | 'name'>
  /** When the film shows it; without a moment, it is the main room. */
  at?: number
  frameAt(t: number): Promise<Picture | null>
  ask?: VisionServices['ask'] | null
  onError(text: string): void
  throwIfStopped(): void
  mask?: typeof greyOutPeople
}

/** Up to four views of one place from different sides, its people painted over. */
export async function pickRoomViews(question: RoomQuestion): Promise<RoomView[]> {
  const { story, place, frameAt, ask, onError, throwIfStopped, mask = greyOutPeople } = question
  const shotAt = (t: number) => story.shots.find(({ start, end }) => t >= start && t <= end)
  const wished = question.at ?? story.candidateTimes[0]
  const shot = wished === undefined ? undefined : shotAt(wished)
  const nearest = shot
    ? momentsOf(shot).reduce((best, one) =>
        Math.abs(one.t - wished!) < Math.abs(best.t - wished!) ? one : best,
      )
    : undefined
  const candidates = emptiestShotFrames(story, { count: MOST_LOOKED_AT })
  const main = wished === undefined ? candidates[0] : (nearest ?? { t: wished, boxes: [] })
  const master = main && (await frameAt(main.t))
  if (!master) return []

  const views = new Map<RoomViewKey, RoomView>()
  const add = async (view: RoomViewKey, { t, boxes }: Moment, frame: Picture) => {
    const masked = await mask(frame, boxes).catch(() => frame)
    views.set(view, { view, t, frame: masked, masked: masked !== frame })
  }
  await add('master', main, master)
  const idOf = ({ t }: Moment) => shotAt(t)?.start ?? t
  const used = new Set([idOf(main)])
  for (const moment of ask ? candidates : []) {
    if (views.size === ROOM_VIEW_ORDER.length) break
    throwIfStopped()
    const frame = used.has(idOf(moment)) ? null : await frameAt(moment.t)
    if (!frame) continue
    let answer: Awaited<ReturnType<VisionServices['ask']>>
    try {
      const images = [master.base64, frame.base64]
      answer = await ask!({
        images,
        question: sameRoomQuestion(place),
        deep: true,
        label: `room:${place.id}`,
      })
    } catch (error) {
      throwIfStopped()
      answer = { ok: false, error: inWords(error) }
    }
    if (!answer.ok) {
      onError(answer.error || 'keine Antwort')
      break
    }
    const said = extractModelJson(answer.answer)
    if (!isRecord(said) || said.same_place !== true || said.room_view === false) continue
    if (said.direction === 'same' && views.size >= 2) continue
    const free = ROOM_VIEW_ORDER.filter((view) => !views.has(view))
    await add(free.find((view) => view === said.direction) ?? free[0]!, moment, frame)
    used.add(idOf(moment))
  }
  return ROOM_VIEW_ORDER.flatMap((view) => views.get(view) ?? [])
}
