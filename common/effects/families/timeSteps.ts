import { clipReference, slider, still } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('time')

export const timeStepEffects = [
  painted('posterize-time', 'Zeit rastern', {
    description: 'Zeigt weniger Bilder je Sekunde, wie ein Daumenkino',
    swatch: ['#0e7490', '#164e63'],
    tags: ['posterize', 'time', 'bildrate', 'stop motion', 'ruckeln', 'zeit'],
    earlierFrames: 10,
    parameters: [still(slider('fps', 'Bilder je Sekunde', 12, [6, 30, 1], 'Wie oft das Bild wechselt'))],
  }),
  painted('force-motion-blur', 'Bewegungsunschärfe', {
    description: 'Verwischt, was sich bewegt, mit den Bildern davor',
    swatch: ['#155e75', '#a5f3fc'],
    tags: ['motion', 'blur', 'bewegung', 'unschärfe', 'belichtung', 'zeit'],
    earlierFrames: 10,
    parameters: [still(slider('frames', 'Bilder', 4, [2, 11, 1], 'Wie viele Bilder sich mischen'))],
  }),
  painted('time-displacement', 'Zeitversatz', {
    description: 'Zeigt helle Stellen früher als dunkle',
    swatch: ['#083344', '#22d3ee'],
    tags: ['time', 'displacement', 'zeit', 'versatz', 'slit scan', 'verzögerung'],
    earlierFrames: 10,
    parameters: [
      clipReference('mapLayer', 'Karte', 'Ebene, deren Helligkeit versetzt; ohne Auswahl der Clip selbst'),
      slider('frames', 'Bilder', 10, [1, 10, 1], 'Wie weit helle Stellen zurückliegen'),
    ],
  }),
]
