/*
 * Lists the effects that bend, swirl or wrap the picture, as data for a catalogue and its
 * controls. An entry is built by calling drawn or shaded with an id, a German label, two colours
 * and an object holding the description, search tags and parameters. Parameters that several
 * entries need are built once above the list and reused, so their names, ranges and texts stay
 * equal. Everything is evaluated when the module loads.
 */
import { point, select, slider, still } from '../parameters'
import { degrees, effectsOf, middle, percent, pixels } from '../shaded'

/**
 * One effectsOf('distort') call supplies both builders, so the whole list shares that argument.
 * The displace and distort families pass the same string.
 */
const { drawn, shaded } = effectsOf('distort')

/**
 * Bulge, twist, spherize and ripple all receive this one value, so changing it moves the starting
 * centre of all four. Coordinates are fractions, not pixels: 0.5 and 0.5 on a 1920 by 1080 picture
 * means 960 and 540.
 */
const center = point('center', 'Mitte', { x: 0.5, y: 0.5 }, 'Anteil der Breite und der Höhe')
/**
 * A function rather than a constant because the starting size differs: 200 for bulge, 300 for
 * twist, 250 for spherize. The sphere and cylinder declare their own radius from 10 to 500, where
 * 250 reaches the edge, so their numbers don't carry over to this one.
 */
const radius = (value: number) => pixels('radius', 'Radius', value, [0, 2000], 'Größe des verformten Kreises')
/**
 * Shared by ripple and wave, which both start unshifted at 0.
 */
const phase = degrees('phase', 'Phase', 0, 'Schiebt die Wellen weiter')

/**
 * Ripple's height is described as reaching at most a seventh of the wavelength: at the default of
 * 100 that is about 14, so the starting 10 fits, while the slider itself runs to 200. Fisheye
 * spreads middle, which is a list of parameters, whereas center is a single one and goes in
 * without dots. Sphere and cylinder spell out their renderFn with a capital CC, unlike their ids,
 * so renaming an id leaves that string as it was. A select's third argument has to be one of its
 * option keys, as 'rect-to-polar' is.
 */
export const bendEffects = [
  drawn('turbulentDisplace', 'Turbulenz', ['#0e7490', '#a5f3fc'], {
    description: 'Verwirbelt das Bild unregelmäßig wie Hitze oder Wasser',
    tags: ['turbulent', 'displace', 'turbulenz', 'hitze', 'wasser', 'flimmern'],
    parameters: [
      pixels('amount', 'Stärke', 40, [0, 200], 'Wie weit Bildpunkte wandern'),
      slider('frequency', 'Frequenz', 1, [0.1, 20, 0.1], 'Größere Werte machen kleinere Wirbel'),
      still(slider('complexity', 'Komplexität', 3, [1, 8, 1], 'Feinheiten in den Wirbeln')),
      slider('evolution', 'Entwicklung', 0, [0, 1, 0.0001], 'Mit Keyframes bewegen sich die Wirbel'),
    ],
  }),
  drawn('bulge', 'Wölben', ['#7c3aed', '#ddd6fe'], {
    description: 'Bläst einen Kreis im Bild auf oder zieht ihn zusammen',
    tags: ['bulge', 'pinch', 'wölben', 'aufblasen', 'lupe'],
    parameters: [
      radius(200),
      percent('height', 'Höhe', 50, 'Negativ zieht zusammen', -100),
      center,
      slider('taper', 'Verlauf', 1, [0.1, 4, 0.1], 'Größere Werte verformen nur die Mitte'),
    ],
  }),
  drawn('twist', 'Verdrehen', ['#4338ca', '#f0abfc'], {
    description: 'Dreht das Bild zu einem Strudel',
    tags: ['twist', 'twirl', 'verdrehen', 'strudel', 'wirbel'],
    parameters: [
      slider('angle', 'Winkel', 90, [-720, 720, 1], 'Drehung in der Mitte', '°'),
      radius(300),
      center,
    ],
  }),
  drawn('spherize', 'Glaskugel', ['#0f766e', '#ccfbf1'], {
    description: 'Vergrößert einen Kreis wie eine Glaskugel',
    tags: ['spherize', 'kugel', 'glas', 'lupe'],
    parameters: [radius(250), center],
  }),
  drawn('ripple', 'Wellenringe', ['#0284c7', '#e0f2fe'], {
    description: 'Ringe wie von einem Stein im Wasser',
    tags: ['ripple', 'wellen', 'ringe', 'wasser', 'tropfen'],
    parameters: [
      pixels('wavelength', 'Wellenlänge', 100, [2, 1000], 'Abstand der Ringe'),
      pixels('amplitude', 'Höhe', 10, [0, 200], 'Höhe der Ringe, bis zu einem Siebtel der Wellenlänge'),
      phase,
      center,
    ],
  }),
  drawn('wave', 'Wellen', ['#14b8a6', '#06b6d4'], {
    description: 'Lässt das Bild in beide Richtungen schlängeln',
    tags: ['wave', 'wellen', 'schlängeln', 'wasser'],
    parameters: [
      pixels('amplitudeX', 'Höhe X', 8, [0, 200], 'Ausschlag zur Seite'),
      pixels('amplitudeY', 'Höhe Y', 8, [0, 200], 'Ausschlag nach oben und unten'),
      slider('frequency', 'Anzahl', 3, [0.1, 50, 0.1], 'Wellen im ganzen Bild'),
      phase,
    ],
  }),
  drawn('fisheye', 'Fischauge', ['#7c3aed', '#4f46e5'], {
    description: 'Krümmt das Bild wie ein extremes Weitwinkelobjektiv',
    tags: ['fisheye', 'fischauge', 'weitwinkel', 'linse'],
    parameters: [percent('amount', 'Stärke', 50, 'Negativ krümmt nach innen', -100), ...middle],
  }),
  shaded('polarCoordinates', 'Polarkoordinaten', ['#1d4ed8', '#fde68a'], {
    description: 'Rollt das Bild zu einem Kreis auf oder einen Kreis zu einem Band ab',
    tags: ['polar', 'kreis', 'planet', 'tunnel', 'aufrollen'],
    parameters: [
      select('type', 'Richtung', 'rect-to-polar', 'Was aus dem Bild wird', {
        'rect-to-polar': 'Zum Kreis',
        'polar-to-rect': 'Zum Band',
      }),
    ],
  }),
  shaded('ccSphere', 'Kugel', ['#1e3a8a', '#93c5fd'], {
    description: 'Legt das Bild um eine beleuchtete Kugel',
    tags: ['sphere', 'kugel', 'globus', 'planet', '3d'],
    renderFn: 'applyCCSphere',
    parameters: [
      degrees('rotation', 'Drehung', 0, 'Dreht die Kugel um ihre Achse', -180),
      slider('radius', 'Radius', 200, [10, 500, 1], 'Bei 250 reicht die Kugel bis zum Rand'),
      degrees('lightAngle', 'Lichtwinkel', 45, 'Woher das Licht kommt'),
      percent('lightIntensity', 'Lichtstärke', 100, 'Helligkeit der beleuchteten Seite'),
    ],
  }),
  shaded('ccCylinder', 'Zylinder', ['#334155', '#e2e8f0'], {
    description: 'Legt das Bild um eine beleuchtete Säule',
    tags: ['cylinder', 'zylinder', 'säule', 'rolle', '3d'],
    renderFn: 'applyCCCylinder',
    parameters: [
      degrees('rotation', 'Drehung', 0, 'Dreht den Zylinder um seine Achse', -180),
      slider('radius', 'Radius', 200, [10, 500, 1], 'Bei 250 reicht der Zylinder bis zum Rand'),
      degrees('lightAngle', 'Lichtwinkel', 45, 'Woher das Licht kommt'),
      slider('position', 'Lage', 0, [-500, 500, 1], 'Verschiebt den Zylinder zur Seite'),
    ],
  }),
]
