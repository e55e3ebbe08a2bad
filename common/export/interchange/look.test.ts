/*
 * Checks that an export and documentGaps agree: what a clip looks or sounds like either turns up
 * in the written text, or its loss is reported. Tables vary one base clip in a 25 fps project. The
 * picture cases search the FCPXML text, while the sound case also reads the OMF text and the
 * levels that tracksInFilm folds into clips. German messages are compared whole, so rewording one
 * fails here.
 */
import { expect, test } from 'vitest'
import type { TimelineClip } from '@/common/project'
import { documentGaps, exportFCPXML, exportOMF, type InterchangeProject, tracksInFilm } from './index'

const film = {
  id: 'film',
  name: 'Film.mp4',
  type: 'video' as const,
  url: '/film.mp4',
  duration: 60,
  hasAudio: false,
}
const MOVED = 'Größe, Platz oder Bewegung fehlen in der Datei bei: A.'
const wide = { width: 1920, height: 1080 }
const upright = { width: 1080, height: 1920 }

/**
 * Film and wide frame are both 1920 by 1080, so the bare clip needs no transform. Rows are spread
 * over it one level deep: props in a row replace the whole object.
 */
const clip: TimelineClip = { id: 'A', name: 'A', type: 'video', mediaId: 'film', start: 2, duration: 4 }

// The last column is '' for no transform and no loss, a string for the transform written, null for
// a place fcpxml cannot express. Positions are percent of the frame height with y pointing up: 480
// / 1080 gives 44.4444, and -270 gives 25. Rotation changes sign too. The wide film fitted into
// the upright frame is 607.5 high, and 1920 / 607.5 gives the scale 3.1605.
test.each<[string, Partial<TimelineClip>, typeof wide, string | null]>([
  ['as it is', {}, wide, ''],
  [
    'small and turned in a corner',
    { props: { posX: 480, posY: -270, scale: 50, rotation: 10 } },
    wide,
    '<adjust-transform position="44.4444 25" scale="0.5 0.5" rotation="-10"/>',
  ],
  [
    'filling an upright film',
    { props: { fitMode: 'cover' } },
    upright,
    '<adjust-transform position="0 0" scale="3.1605 3.1605" rotation="0"/>',
  ],
  ['cropped', { props: { cropLeft: 20 } }, wide, null],
  [
    'slowly growing',
    {
      keyframes: {
        scale: [
          { time: 0, value: 100 },
          { time: 4, value: 110 },
        ],
      },
    },
    wide,
    null,
  ],
])('a picture %s looks so elsewhere, or its user is told', (_, more, frame, expected) => {
  const clips = [{ ...clip, ...more }]
  const project = {
    media: [{ ...film, ...wide }],
    fps: 25,
    ...frame,
    tracks: [{ id: 'f', name: 'f', type: 'video' as const, clips }],
  }
  // The dot stops at the line end, so the whole line of the element is compared. Both '' and null
  // become undefined, which is what a failed match yields.
  const place = /<adjust-transform .*/.exec(exportFCPXML(project))?.[0]
  expect(place).toBe(expected || undefined)
  // Half the output size must leave the transform alone, as it is relative to the frame; the
  // format name follows the size, such as 960x540.
  const smaller = exportFCPXML({ ...project, size: { width: frame.width / 2, height: frame.height / 2 } })
  expect(/<adjust-transform .*/.exec(smaller)?.[0]).toBe(place)
  expect(smaller).toContain(`id="r0" name="FFVideoFormat${frame.width / 2}x${frame.height / 2}p25"`)
  expect(documentGaps('fcpxml', project)).toEqual(expected === null ? [MOVED] : [])
  // An edl carries no transform, so even a place that fcpxml can write counts as lost there.
  expect(documentGaps('edl', project)).toEqual(expected === '' ? [] : [MOVED])
})

const BARE = 'Deckkraft, Mischmodus, Masken, Farben oder Effekte fehlen in der Datei bei: A.'
const DRAWN = 'Formen, Farbflächen, Grafiken und Overlays fehlen in anderen Programmen: '
const effect = { instanceId: 'e', effectId: 'blur', name: 'Blur', enabled: true, params: {}, keyframes: {} }
// A null message expects no report: a mask or effect that is switched off changes nothing seen.
// The gauge of 50 sits on the track, yet is reported under the clip's name. A title is named by
// its text, not by the base clip's name A, and its posY adds no second message.
test.each<[string, Partial<TimelineClip>, string | null, gauge?: number]>([
  ['that lies translucent over others', { props: { opacity: 40 } }, BARE],
  ['in another mode', { blendMode: 'screen' }, BARE],
  ['with a mask', { props: { mask: { enabled: true } } } as Partial<TimelineClip>, BARE],
  ['with a mask that was taken back', { props: { mask: { enabled: false } } } as Partial<TimelineClip>, null],
  ['with an effect', { effectInstances: [effect] }, BARE],
  ['on a track that lets others through', {}, BARE, 50],
  ['with an effect that is switched off', { effectInstances: [{ ...effect, enabled: false }] }, null],
  ['that is a shape', { type: 'shape', mediaId: null, name: 'Balken' }, `${DRAWN}Balken.`],
  ['that is a plain colour', { type: 'solid', mediaId: null, name: undefined }, `${DRAWN}Farbfläche.`],
  [
    'that is a title',
    { type: 'text', mediaId: null, props: { text: 'Käthe', color: '#ff0000', posY: 300 } },
    'Titel haben in anderen Programmen nicht ihren Platz und ihr Aussehen: Käthe.',
  ],
])('who hands on a clip %s is told what others will not see', (_, more, expected, gauge) => {
  const tracks = [{ id: 'f', name: 'f', type: 'video' as const, gauge, clips: [{ ...clip, ...more }] }]
  const project = { media: [{ ...film, ...wide }], fps: 25, ...wide, tracks }
  for (const format of ['fcpxml', 'otio', 'edl'])
    expect(documentGaps(format, project)).toEqual(expected ? [expected] : [])
  expect(documentGaps('omf', project)).toEqual([])
})

test('a sound is as loud elsewhere as the film has it, or its user is told', () => {
  const song = { ...clip, type: 'audio' as const, duration: 8, audio: { volume: 50, fadeIn: 1, fadeOut: 2 } }
  // Counts messages, not causes, in the order fcpxml, omf, edl, otio.
  const gapsOf = (project: InterchangeProject) =>
    ['fcpxml', 'omf', 'edl', 'otio'].map((format) => documentGaps(format, project).length)
  const withSong = (clip: TimelineClip, volume: { time: number; value: number }[] = []) => ({
    media: [{ ...film, type: 'audio' as const }],
    fps: 25,
    tracks: tracksInFilm(
      [{ id: 'a', name: 'a', type: 'audio', clips: [clip], automationKeyframes: { volume } }],
      { a: { volume: 50 } },
    ),
  })
  const project = withSong(song)
  // Clip and track volume multiply: 0.5 * 0.5 is 0.25, written as 20 * log10(0.25) = -12.0 dB here
  // and as a plain factor in the omf.
  const levels = exportFCPXML(project).match(/<(adjust-volume|fade).*/g)
  expect(levels).toEqual([
    '<adjust-volume amount="-12.0dB">',
    '<fadeIn type="linear" duration="25000/25000s"/>',
    '<fadeOut type="linear" duration="50000/25000s"/>',
  ])
  expect(exportOMF(project)).toContain('<Gain>0.2500</Gain>')
  const sounds = { id: 's', name: 's', type: 'audio' as const, isMainAudioTrack: true, clips: [] }
  const pictures = { id: 'v', name: 'v', type: 'video' as const, clips: [clip] }
  // A clip on a picture track takes its level from the main audio track: 100 * 0.5 gives 50.
  const [low] = tracksInFilm([pictures, sounds], { s: { volume: 50 } })
  expect(low!.clips[0]!.audio).toMatchObject({ clipGain: 50 })
  expect(gapsOf(project)).toEqual([0, 0, 1, 1])
  const drawn = [
    { time: 0, value: 20 },
    { time: 8, value: 100 },
  ]
  expect(gapsOf(withSong({ ...song, keyframes: { volume: drawn } }))).toEqual([1, 1, 1, 1])
  expect(gapsOf(withSong(song, drawn))).toEqual([1, 1, 1, 1])
  // A single keyframe holds throughout, so it is one more constant factor: 0.5 * 0.5 * 0.2 = 0.05.
  expect(exportOMF(withSong(song, [{ time: 0, value: 20 }]))).toContain('<Gain>0.0500</Gain>')
  // The balance gets its first keyframe where the playhead stands, and holds from the beginning.
  const aside = withSong({ ...song, keyframes: { pan: [{ time: 2, value: -80 }] } })
  expect(exportOMF(aside)).toContain('<Pan>-0.8000</Pan>')
  // A steady balance fits into omf but is reported for fcpxml; one that moves is reported for all
  // four.
  expect(gapsOf(aside)).toEqual([1, 0, 1, 1])
  expect(gapsOf(withSong({ ...song, keyframes: { pan: drawn } }))).toEqual([1, 1, 1, 1])
  const altered = { ...song, audio: { ...song.audio, effects: { reverb: { enabled: true, amount: 30 } } } }
  expect(gapsOf(withSong(altered))).toEqual([1, 1, 1, 1])
})
