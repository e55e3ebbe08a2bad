/*
 * Describes what is in the frame: the captions, the people, the detected objects and the colours,
 * each built as its own group of lines. The last function first checks whether there is anything
 * to tell, then joins the groups in that order. Detections are worded with their limits, so that a
 * body box is not read as a face, or a class name as a fact about the scene. Clip-wide readings
 * decide whether the colour group appears at all; the per-shot readings only add rows to it.
 */
import { hexOfRgb } from '@/common/colour'
import { lowerInitial, sceneCaptions } from '../../measures/captions'
import { colourNameOfHex, meanDominantColour } from '../../measures/colours'
import { peopleOnCameraCount, personTracks } from '../../measures/people'
import { objectPresenceRows, sceneBoxLabels } from '../../measures/things'
import { clock, count, groups, kept, labelled, measured, percent, triple } from '../forms'
import type { ProseInputs } from '../inputs'

type Input = ProseInputs['picture']

/**
 * With 11 captions, 8 are printed here and the closing sentence counts the other 3.
 */
const MOST_CAPTIONS = 8

function described({ scene }: Input): string[] {
  const captions = sceneCaptions(scene)
  // A single caption stands as a sentence of its own, so it keeps its capital letter and needs no
  // shot number or times.
  if (captions.length === 1) return [`The picture reads as follows. ${captions[0]!.caption}`]
  const more = captions.length - MOST_CAPTIONS
  // Without captions the join gives an empty string. It has to fall out here, because the caller
  // takes the length of this list as a sign that there are captions.
  return kept([
    captions
      .slice(0, MOST_CAPTIONS)
      .map(
        ({ shot, start_s, end_s, caption }) =>
          `In shot ${shot} (${clock(start_s)}-${clock(end_s)}) ${lowerInitial(caption)}`,
      )
      .join(' '),
    more > 0 && `The remaining ${count(more, 'shot')} are described in the shot-by-shot breakdown.`,
  ])
}

function facesIn({ record }: Input): string {
  const found = record.stages?.faces?.faces
  // An absent list means that nobody looked for faces; an empty one means that none were found and
  // is reported as a count of 0.
  if (!found) return 'Face boxes were not measured, so these are boxes around whole bodies.'
  // The box holds left, top, right and bottom as fractions of the frame. A face without a box
  // counts with height 0.
  const heights = found.map(({ bbox_norm: [, top = 0, , bottom = 0] = [] }) => bottom - top)
  // The maximum of an empty list would be minus infinity, so the size is told only when a face was
  // found.
  const times = found.length > 0 ? `, the largest ${percent(Math.max(...heights))} of frame height` : ''
  return `These are boxes around whole bodies. ${count(found.length, 'face')} ${found.length === 1 ? 'was' : 'were'} found${times}.`
}

function people(input: Input): string[] {
  const { track, pose } = input

  const tracks = personTracks(track)
  const posed = pose?.people ?? []
  // Tracks decide the number of people when there are any, and poses are counted only as a
  // fallback. Person rows come from tracks, so in the fallback case there are none.
  const seen = tracks.length > 0 ? peopleOnCameraCount(tracks) : posed.length
  if (seen === 0) return []
  const turned = [...new Set(posed.flatMap(({ orientation }) => orientation || []))]
  // The limit of six has to match the letters in 'ABCDEF'; a seventh row would have no letter to
  // go by.
  const rows = tracks.slice(0, 6).map((one, place) => {
    // Zero stands for a track without a box, and the height is then left out of the row.
    const height = one.bbox_norm ? one.bbox_norm[3] - one.bbox_norm[1] : 0
    const facts = kept([
      `Person ${'ABCDEF'[place]} appears from ${clock(one.first_s)} to ${clock(one.last_s)}`,
      `on ${count(one.hits ?? 0, 'sampled frame')}`,
      typeof one.screen_time_fraction === 'number' && `${percent(one.screen_time_fraction)} of the clip`,
      height !== 0 && `body box ${percent(height)} of frame height`,
    ])
    return `${facts.join(', ')}.`
  })
  return kept([
    seen === 1 ? 'One person is on camera.' : `${seen} people are on camera.`,
    tracks.length > seen &&
      'The tracker starts over at every cut, so the rows below can be the same person seen again.',
    ...rows,
    turned.length > 0 && `They are oriented ${turned.join(', ')}.`,
    facesIn(input),
  ])
}

function things({ record, scene }: Input): string[] {
  const { rows, frames, dropped } = objectPresenceRows(record, 20)
  // The labels already listed are passed in lower case, so that the second sentence can leave them
  // out and name only what the fixed vocabulary did not give.
  const boxed = sceneBoxLabels(scene, new Set(rows.map(({ label }) => label.toLowerCase()))).join(', ')
  const isListed = rows.length > 0
  return kept([
    isListed &&
      `Objects, matched against a fixed vocabulary of class names over ${count(frames, 'sampled frame')}. A class name is all this is: it does not establish the room, the wardrobe, the brand, or what any of it is for, and a wrong class persists as well as a right one, so each row carries the confidence of its best match.`,
    ...rows.map(({ label, presence, first, last, cell, height, score }) => {
      const facts = kept([
        presence >= 0.995 ? 'every sampled frame' : `${percent(presence)} of sampled frames`,
        `${clock(first)}-${clock(last)}`,
        cell,
        height !== null && `${percent(height)} of frame height`,
        `confidence ${measured(score)}`,
      ])
      return labelled(label, facts.join(', '), 14)
    }),
    dropped > 0 && `  ${dropped} further class(es) were detected too rarely or too faintly to name.`,
    boxed &&
      (isListed
        ? `On the representative frames, boxes were also drawn around ${boxed}, which are outside the fixed vocabulary above.`
        : `On the representative frames, boxes were drawn around ${boxed}.`),
  ])
}

function colours({ color }: Input): string[] {
  const mean = meanDominantColour(color?.clip?.dominant_colors)
  // Without a clip-wide average the per-shot colours are not printed either.
  if (!mean) return []
  const name = colourNameOfHex(hexOfRgb(mean))
  const perShot = color?.per_shot ?? []
  // A single entry covers no comparison between shots, so its row is called a segment.
  const word = perShot.length > 1 ? 'shot' : 'segment'
  return [
    `Averaged over the sampled frames the picture is ${hexOfRgb(mean)} (${triple(mean)})${name ? `, which the hex ladder buckets as ${name}` : ''}. That is the average of the picture itself, not a grade and not a cast on the neutrals, which the Look and Grade section answers.`,
    ...perShot.flatMap(({ shot = 1, start_s, end_s, dominant_colors, saturation }) => {
      const own = meanDominantColour(dominant_colors)
      if (!own) return []
      // Saturation arrives on a scale to 100 and is printed as a fraction: 40 becomes 0.4 of 1.
      const full = typeof saturation === 'number' ? `, saturation ${measured(saturation / 100)} of 1` : ''
      const span = `${clock(start_s)}-${clock(end_s)}`
      return [labelled(`${word} ${shot}`, `${span}  ${hexOfRgb(own)} (${triple(own)})${full}`)]
    }),
  ]
}

export function picture(input: Input): string {
  const captions = described(input)
  const persons = people(input)
  // The same limit of 20 as in the object group, so this check and the printed rows rest on the
  // same selection.
  const { rows } = objectPresenceRows(input.record, 20)
  // Looks at the clip-wide colours alone, in line with the colour group, which prints nothing
  // without them.
  const hasColours = (input.color?.clip?.dominant_colors ?? []).length > 0
  if (captions.length + persons.length + rows.length === 0 && !hasColours) return ''
  return groups(captions, persons, things(input), colours(input), [
    captions.length === 0 && 'What anyone is doing is not measured, only what is in the frame and where.',
  ])
}
