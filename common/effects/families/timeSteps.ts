/*
 * Describes three effects that build their picture from earlier frames of a clip. `painted` files
 * them under time, marks them as not GPU-accelerated and turns the id into a routine name, such as
 * `applyPosterizeTime` for `posterize-time`.
 */
import { clipReference, slider, still } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('time')

/**
 * Slider ends and `earlierFrames` belong together: `force-motion-blur` mixes at most 11 frames,
 * the current one and 10 before it, and `time-displacement` looks back 10 at most.
 */
export const timeStepEffects = [
  painted('posterize-time', 'Zeit rastern', ['#0e7490', '#164e63'], {
    description: 'Zeigt weniger Bilder je Sekunde, wie ein Daumenkino',
    tags: ['posterize', 'time', 'bildrate', 'stop motion', 'ruckeln', 'zeit'],
    earlierFrames: 10,
    parameters: [still(slider('fps', 'Bilder je Sekunde', 12, [6, 30, 1], 'Wie oft das Bild wechselt'))],
  }),
  painted('force-motion-blur', 'Bewegungsunschärfe', ['#155e75', '#a5f3fc'], {
    description: 'Verwischt, was sich bewegt, mit den Bildern davor',
    tags: ['motion', 'blur', 'bewegung', 'unschärfe', 'belichtung', 'zeit'],
    earlierFrames: 10,
    parameters: [still(slider('frames', 'Bilder', 4, [2, 11, 1], 'Wie viele Bilder sich mischen'))],
  }),
  painted('time-displacement', 'Zeitversatz', ['#083344', '#22d3ee'], {
    description: 'Zeigt helle Stellen früher als dunkle',
    tags: ['time', 'displacement', 'zeit', 'versatz', 'slit scan', 'verzögerung'],
    earlierFrames: 10,
    parameters: [
      clipReference('mapLayer', 'Karte', 'Ebene, deren Helligkeit versetzt; ohne Auswahl der Clip selbst'),
      slider('frames', 'Bilder', 10, [1, 10, 1], 'Wie weit helle Stellen zurückliegen'),
    ],
  }),
]
