// What must hold after every edit, read from the film alone.
import { getOrMake } from '@/common/basics'
import { type EditorState, isMainTrack } from '@/common/project'
import { ALONG_RULES, laidOver } from './alongRules'
import { type Frame, holesOf } from './film'
import type { Step } from './step'

/** The clip that a piece was cut from. */
export const originOf = (id: string) =>
  id.replace(/(_(a|b|insL|insR|ovL|ovR|liftL|liftR|freeze|l|r|before|behind))+$/, '')

/** Meant itself, or inside of what is meant. */
const isMeant = (chosen: ReadonlySet<string>, key: string) => key.split('/').some((id) => chosen.has(id))

/**
 * A frame count as seconds at the project's own rate: frame 50 at 25 fps reads "2.00 s".
 */
const seconds = (frame: number, { fps }: EditorState) => `${(frame / fps).toFixed(2)} s`
/**
 * Seconds of source time within which two moments count as the same. At 25 fps a frame lasts 0.04
 * s, so one frame off passes and two frames off (0.08) do not.
 */
const SAME_PICTURE = 0.06

/** Pictures and sounds of one source, by its frame. */
function bySource(film: Frame[], fps: number, of: 'shown' | 'heard') {
  // Keyed by source and rounded source frame: second 10 of "beach" at 25 fps is "beach 250". A key
  // holds a list, because the same source frame can occur at several places in the film or in
  // several clips.
  const found = new Map<string, { frame: number; clipId: string; look: string; level: number }[]>()
  film.forEach((all, frame) => {
    for (const one of all[of]) {
      const key = `${one.what} ${Math.round(one.at * fps)}`
      getOrMake(found, key, () => []).push({
        frame,
        clipId: one.clipId,
        look: 'look' in one ? one.look : '',
        level: 'level' in one ? one.level : 0,
      })
    }
  })
  return found
}

/**
 * Looks up the exact source frame first, then its neighbours, since rounding can put the same
 * moment one frame off after an edit. The result is empty only if none of the three frames is
 * there.
 */
const around = <Value>(map: Map<string, Value[]>, what: string, frame: number): Value[][] =>
  [0, -1, 1].flatMap((by) => {
    const list = map.get(`${what} ${frame + by}`)
    return list ? [list] : []
  })

/** How far each source's sound is from its picture, where both are there. */
function drifts(film: Frame[]) {
  // One entry for each film frame, so an index into the result is a frame number. A frame with no
  // picture that has sound of the same source counts as 0.
  return film.map(({ shown, heard }) => {
    let worst = 0
    let what = ''
    for (const picture of shown) {
      if (picture.stands) continue
      const own = heard.filter((sound) => sound.what === picture.what)
      if (!own.length) continue
      // If a source is heard more than once in this frame, the nearest sound decides, so a second
      // copy elsewhere in the source does not count as drift.
      const off = Math.min(...own.map(({ at }) => Math.abs(at - picture.at)))
      if (off > worst)
        [worst, what] = [
          off,
          `${picture.clipId} shows ${picture.at.toFixed(2)}, heard is ${own[0]!.at.toFixed(2)}`,
        ]
    }
    return { worst, what }
  })
}

/**
 * Cuts a trailing "from 0.5" or "to 0.5" off a look, so that two looks which differ only in that
 * last number compare as equal.
 */
const plain = (look: string) => look.replace(/ (from|to) [\d.]+$/, '')

/** Where the film differs, if only at one frame. */
export function difference(was: Frame[], is: Frame[], fps: number): string | null {
  const near = (a: number, b: number) => Math.abs(a - b) < SAME_PICTURE
  // Counts differing frames, not differences: each frame calls tell at most once, as a mismatch in
  // length or picture skips what comes after it. Only the first message is kept.
  let off = 0
  let first: string | null = null
  for (let frame = 0; frame < Math.max(was.length, is.length); frame++) {
    const [a, b] = [was[frame], is[frame]]
    const tell = (what: string) => {
      off++
      first ??= `at ${(frame / fps).toFixed(2)} s ${what}`
    }
    if (!a || !b) {
      // One frame more or less is let through. With two or more, each frame that only one film has
      // is counted, which is enough to pass the limit at the end.
      if (Math.abs(was.length - is.length) > 1)
        tell(`the film is ${(is.length / fps).toFixed(2)} s long, was ${(was.length / fps).toFixed(2)} s`)
      continue
    }
    const names = (all: Frame) =>
      all.shown
        .map(({ what, at, look, dims }) => `${what} ${at.toFixed(2)}${look}${dims ? ' (dims)' : ''}`)
        .join(' over ')
    // Compared by position, so the same pictures stacked in another order count as a difference.
    const sameShown =
      a.shown.length === b.shown.length &&
      a.shown.every(
        (one, i) =>
          one.what === b.shown[i]!.what &&
          near(one.at, b.shown[i]!.at) &&
          one.look === b.shown[i]!.look &&
          one.dims === b.shown[i]!.dims,
      )
    if (!sameShown) {
      tell(`seen is ${names(b) || 'nothing'}, was ${names(a) || 'nothing'}`)
      continue
    }
    // Sounds play together and their order means nothing, so both lists are sorted by source and
    // then by time before they are compared pairwise.
    const sort = (all: Frame) =>
      all.heard.toSorted((x, y) => (x.what < y.what ? -1 : x.what > y.what ? 1 : x.at - y.at))
    const [x, y] = [sort(a), sort(b)]
    const sameHeard =
      x.length === y.length &&
      x.every(
        (one, i) =>
          one.what === y[i]!.what && near(one.at, y[i]!.at) && Math.abs(one.level - y[i]!.level) <= 2,
      )
    const sounds = (list: Frame['heard']) =>
      list.map(({ what, at, level }) => `${what} ${at.toFixed(2)} at ${level} %`).join(' and ') || 'nothing'
    if (!sameHeard) tell(`heard is ${sounds(y)}, was ${sounds(x)}`)
  }
  // One frame at a cut may fall to either side.
  return off > 1 ? `${first} (${off} frames)` : null
}

/** Every rule answers what is wrong, in words, or nothing. */
export const RULES: Record<string, (step: Step) => string | null | undefined | false> = {
  ...ALONG_RULES,

  'a picture and its own sound stay in step'({ was, is }) {
    // The 0 keeps an empty film from giving -Infinity. If picture and sound were already apart
    // before the edit, as after a deliberate shift, the rule has nothing to hold the edit to and
    // passes.
    const before = Math.max(0, ...drifts(was).map(({ worst }) => worst))
    if (before > SAME_PICTURE) return null
    const off = drifts(is)
    // Slightly wider than the limit for the film before, so that an offset just under that limit
    // cannot fail through rounding alone. More than two such frames are needed for a complaint.
    const bad = off.findIndex(({ worst }) => worst > SAME_PICTURE + 0.02)
    const count = off.filter(({ worst }) => worst > SAME_PICTURE + 0.02).length
    return count > 2 && `${off[bad]!.what} at frame ${bad} (${count} frames)`
  },

  'no new black on the main track'({ edit, before, after, was, is }) {
    if (edit.gap) return null
    // Both are lists of frame numbers, and one more hole than before is tolerated. From 0 holes to
    // 26 at 25 fps is reported as 1.04 s, starting at the first frame that was not a hole before.
    const [old, now] = [holesOf(before, was), holesOf(after, is)]
    return (
      now.length > old.length + 1 &&
      `${seconds(now.length - old.length, after)} of black, from ${seconds(now.find((frame) => !old.includes(frame)) ?? 0, after)} on`
    )
  },

  'what was heard with its picture still is'({ edit, before, after, was, is, chosen }) {
    if (edit.gap && chosen.size) return null
    const { fps } = after
    // Source frames whose picture had its sound in step before the edit. Pictures that were silent
    // or out of step never get in here, so the edit is not blamed for them.
    const spoken = new Set<string>()
    for (const { shown, heard } of was)
      for (const { what, at, stands } of shown)
        if (!stands && heard.some((sound) => sound.what === what && Math.abs(sound.at - at) < SAME_PICTURE))
          spoken.add(`${what} ${Math.round(at * fps)}`)
    // Silent means that no sound of the same source plays at all in that frame. A sound that is
    // there but shifted is left to the rule about staying in step.
    const silent = is.flatMap(({ shown, heard }, frame) =>
      shown
        .filter(
          ({ what, at, stands }) =>
            !stands &&
            spoken.has(`${what} ${Math.round(at * fps)}`) &&
            !heard.some((sound) => sound.what === what),
        )
        .map(({ clipId }) => `${clipId} at ${seconds(frame, before)}`),
    )
    return silent.length > 2 && `${silent[0]} is silent now (${silent.length} frames)`
  },

  'who is not meant looks as before'({ after, was, is, chosen }) {
    const { fps } = after
    // For each source frame, every look it has anywhere in the film after the edit. The place in
    // the film does not matter, so a clip that merely moved still matches.
    const now = new Map<string, Set<string>>()
    for (const { shown } of is)
      for (const { what, at, look } of shown) {
        const key = `${what} ${Math.round(at * fps)}`
        now.set(key, (now.get(key) ?? new Set()).add(plain(look)))
      }
    const bad: string[] = []
    was.forEach(({ shown }, frame) => {
      for (const { key, clipId, what, at, look } of shown) {
        if (isMeant(chosen, key)) continue
        const looks = [0, -1, 1].map((by) => now.get(`${what} ${Math.round(at * fps) + by}`))
        const before = plain(look)
        // A source frame that is seen nowhere any more is skipped here; the next rule counts it as
        // gone. One unchanged look among the neighbouring frames is enough to pass.
        if (looks.every((there) => !there) || looks.some((there) => there?.has(before))) continue
        const there = looks.flatMap((one) => [...(one ?? [])])
        // Last chance for animated looks, whose numbers may differ slightly when they are read a
        // frame earlier or later.
        if (!there.some((one) => isClose(one, before)))
          bad.push(`${clipId} at ${seconds(frame, after)}: ${there[0] || 'plain'}, was ${before || 'plain'}`)
      }
    })
    return bad.length > 1 && `${bad[0]} (${bad.length} frames)`
  },

  'who is not meant is still there, and moves as a whole'({ edit, before, after, was, is, chosen }) {
    const { fps } = after
    const along = laidOver(before, chosen)
    // Only for media that run does the source frame tell how far a clip has moved. Stills, and
    // sources that are no media, are checked only for being there.
    const running = new Set(after.media.filter(({ type }) => type !== 'image').map(({ id }) => id))
    for (const of of ['shown', 'heard'] as const) {
      const now = bySource(is, fps, of)
      const gone = new Map<string, number>()
      const moves = new Map<string, Map<number, number>>()
      was.forEach((moment, frame) => {
        for (const one of moment[of]) {
          const { clipId, what, at } = one
          if (isMeant(chosen, one.key) || along.has(clipId)) continue
          const there = around(now, what, Math.round(at * fps))
          if (!there.length) gone.set(clipId, (gone.get(clipId) ?? 0) + 1)
          else if (running.has(what)) {
            // For each clip, how many of its frames moved by which number of film frames. A clip
            // that stayed has nearly all of them under 0.
            const own = moves.get(clipId) ?? new Map<number, number>()
            moves.set(clipId, own)
            // A copy shows the same pictures elsewhere.
            const all = there.flat()
            // Pieces cut from the same clip are preferred over other clips that show the same
            // source, so a copy is used only if no piece is left there.
            const pieces = all.filter((other) => originOf(other.clipId) === originOf(clipId))
            // Of several places the nearest counts: a frame from 200 that is now at 150 and at 300
            // is taken as moved by -50, not by 100.
            const by = (pieces.length ? pieces : all)
              .map((other) => other.frame - frame)
              .sort((a, b) => Math.abs(a) - Math.abs(b))[0]!
            own.set(by, (own.get(by) ?? 0) + 1)
          }
        }
      })
      // The clip that lost the most frames, or a count of 0 if none lost any. Two lost frames are
      // tolerated, and edits that cover others may take away more.
      const [lost, count = 0] = [...gone].sort((a, b) => b[1] - a[1])[0] ?? []
      if (!edit.covers && count > 2)
        return `${count} frames of ${lost} are no more ${of === 'shown' ? 'seen' : 'heard'}`
      for (const [id, own] of moves) {
        // Shifts that only up to three frames share are dropped as noise at the cuts.
        const far = [...own].filter(([, frames]) => frames > 3).map(([by]) => by)
        // Shifts at most two frames from the one before are one group: -50, -49 and 0 make two
        // groups, -50 and 0. Two are allowed, since an edit in the middle of a clip may move just
        // the part behind it. The numeric sort has to come first, as each shift is compared with
        // its predecessor.
        const groups = far.sort((a, b) => a - b).filter((by, i) => i === 0 || by - far[i - 1]! > 2)
        if (groups.length > 2)
          return `${id} is torn: its ${of} parts moved by ${groups.map((by) => (by / before.fps).toFixed(2)).join(', ')} s`
      }
    }
    return null
  },

  'music that is not meant plays on where it is'({ edit, before, after, was, is, chosen }) {
    if (edit.takesAll) return null
    // Sound linked to a picture moves with it and so is not held in place here. The same goes for
    // any sound whose source is also seen somewhere in the film.
    const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
    const pictures = new Set(was.flatMap(({ shown }) => shown.map(({ what }) => what)))
    // Compares the same film frame before and after, so music that moved along with the pictures
    // fails. Frames beyond the end of a shortened film are not counted.
    const off = was.flatMap(({ heard }, frame) =>
      heard
        .filter(({ key, what, clipId }) => !pictures.has(what) && !led.has(clipId) && !isMeant(chosen, key))
        .filter(
          ({ what, at }) =>
            is[frame] &&
            !is[frame].heard.some((sound) => sound.what === what && Math.abs(sound.at - at) < SAME_PICTURE),
        )
        .map(({ clipId }) => `${clipId} at ${seconds(frame, after)}`),
    )
    return off.length > 2 && `${off[0]} is gone or elsewhere (${off.length} frames)`
  },

  'what only chooses, cuts or nests leaves the film as it is': ({ edit, after, was, is }) =>
    edit.effect === 'same' && difference(was, is, after.fps),

  'who had a picture chosen with its sounds still has'({ before, after }) {
    // The rule applies only if a picture with a linked sound was chosen before the edit. Then each
    // linked picture chosen afterwards must have its sound chosen as well.
    const sounds = before.linkedPairs.filter(({ videoClipId }) =>
      before.selectedClipIds.includes(videoClipId),
    )
    const chosen = new Set(after.selectedClipIds)
    const lost = after.linkedPairs.find(
      (pair) => chosen.has(pair.videoClipId) && !chosen.has(pair.audioClipId),
    )
    return sounds.length > 0 && lost && `${lost.audioClipId} is no longer chosen with ${lost.videoClipId}`
  },

  'clips of the main track do not cover each other'({ after }) {
    const clips = (after.tracks.find(isMainTrack)?.clips ?? []).toSorted((a, b) => a.start - b.start)
    // The last clip has no successor and cannot fail. Overlaps up to 0.02 s, half a frame at 25
    // fps, are put down to rounding.
    const bad = clips.find(
      (clip, i) => clips[i + 1] && clip.start + clip.duration - clips[i + 1]!.start > 0.02,
    )
    return bad && `${bad.id} lies over the next one`
  },
}

/** Keyframes that were read a frame apart. */
function isClose(a: string, b: string): boolean {
  // The numbers are compared one by one and may differ by up to 5, so 20 and 23 are close but 20
  // and 30 are not.
  const [x, y] = [a, b].map((look) => look.match(/-?\d+(\.\d+)?/g)?.map(Number) ?? [])
  // The text with each number replaced must be equal first. That also ensures that both looks hold
  // equally many numbers, so each one in x has its partner in y.
  const shape = (look: string) => look.replace(/-?\d+(\.\d+)?/g, '#')
  return shape(a) === shape(b) && x!.every((value, i) => Math.abs(value - y![i]!) <= 5)
}
