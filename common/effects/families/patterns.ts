/*
 * Declares generators that draw noise, checks, grids, cells and colour ramps, either in place of
 * the clip's picture or blended with it. Every entry is a description with parameters, made by
 * drawn or painted, and nothing is rendered here. Settings that shape the random structure itself
 * are mostly wrapped in still, while those meant to be animated, such as evolution or offset, are
 * left bare. Points come in two measures, fractions of the frame and pixels, told apart by the
 * unit argument.
 */
import { color, point, select, slider, still, toggle } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * Both makers take the same arguments and share the category 'generate'; the noise and the ramp
 * use drawn, the other patterns painted.
 */
const { drawn, painted } = effectsOf('generate')

/**
 * In fractalNoise each octave builds on the one before: with complexity 4, subScaling 200 % and
 * subInfluence 50 % the frequencies are 1, 2, 4 and 8 times the base and the strengths 1, 0.5,
 * 0.25 and 0.125. Those settings are still, so motion comes from evolution, offset or rotation.
 * The ramp's points have no unit and are fractions: from (0, 0.5) to (1, 0.5) runs left to right
 * at mid-height, whereas the offset points are pixels. isOverlay is set one entry at a time, not
 * by the family, so a new pattern has to state it itself.
 */
export const patternEffects = [
  drawn('fractalNoise', 'Fraktales Rauschen', ['#374151', '#6b7280'], {
    description: 'Prozedurales Rauschen für Wolken, Texturen und Hintergründe',
    tags: ['fractal', 'noise', 'rauschen', 'clouds', 'texture', 'procedural'],
    parameters: [
      select('fractalType', 'Fraktal-Typ', 'basic', 'Fractal type', {
        basic: 'Standard',
        turbulentSmooth: 'Turbulent Weich',
        turbulentSharp: 'Turbulent Scharf',
        dynamic: 'Dynamisch',
        dynamicTwist: 'Dyn. Verdreht',
        max: 'Max',
        rocky: 'Felsig',
      }),
      slider('contrast', 'Kontrast', 50, [0, 200, 1], 'Noise contrast', '%'),
      percent('brightness', 'Helligkeit', 50, 'Noise brightness'),
      still(slider('complexity', 'Komplexität', 4, [1, 20, 1], 'Noise octaves')),
      slider('evolution', 'Evolution', 0, [0, 10, 0.01], 'Noise animation seed'),
      slider('scale', 'Skalierung', 100, [1, 1000, 1], 'Noise scale', '%'),
      point('offset', 'Versatz', { x: 0, y: 0 }, 'Noise offset', 'px'),
      degrees('rotation', 'Drehung', 0, 'Domain rotation'),
      still(percent('subInfluence', 'Sub-Einfluss', 50, 'Sub-layer influence (amplitude decay per octave)')),
      still(
        slider(
          'subScaling',
          'Sub-Skalierung',
          200,
          [10, 500, 1],
          'Sub-layer scaling (frequency multiplier per octave)',
          '%',
        ),
      ),
      still(degrees('subRotation', 'Sub-Drehung', 0, 'Per-octave domain rotation')),
      select('overflow', 'Überlauf', 'clip', 'Overflow mode for out-of-range values', {
        clip: 'Abschneiden',
        softClamp: 'Weich begrenzen',
        wrapBack: 'Zurückfalten',
      }),
      still(slider('randomSeed', 'Zufalls-Seed', 0, [0, 9999, 1], 'Random seed offset')),
      toggle('invert', 'Invertieren', false, 'Invert noise output'),
      select('blendingMode', 'Überblendung', 'none', 'Blend mode with source layer', {
        none: 'Keine (Generator)',
        screen: 'Negativ multiplizieren',
        multiply: 'Multiplizieren',
        add: 'Addieren',
      }),
    ],
  }),
  painted('checkerboard', 'Schachbrett', ['#000000', '#ffffff'], {
    description: 'Prozedurales Schachbrettmuster',
    tags: ['checkerboard', 'schachbrett', 'pattern', 'grid', 'procedural'],
    isOverlay: true,
    parameters: [
      pixels('size', 'Größe', 40, [2, 200], 'Check size'),
      color('color1', 'Farbe 1', '#ffffff', 'First color'),
      color('color2', 'Farbe 2', '#000000', 'Second color'),
      pixels('feather', 'Weichheit', 0, [0, 20, 0.5], 'Edge feather'),
      point('offset', 'Versatz', { x: 0, y: 0 }, 'Pattern offset', 'px'),
    ],
  }),
  painted('gridPattern', 'Raster', ['#1e293b', '#475569'], {
    description: 'Linienraster-Muster',
    tags: ['grid', 'raster', 'lines', 'pattern', 'procedural'],
    renderFn: 'applyGrid',
    parameters: [
      pixels('size', 'Größe', 50, [5, 500], 'Grid cell size'),
      pixels('lineWidth', 'Linienbreite', 2, [1, 20, 0.5], 'Line width'),
      color('color', 'Farbe', '#ffffff', 'Line color'),
      pixels('feather', 'Weichheit', 0, [0, 10, 0.5], 'Edge feather'),
      point('offset', 'Versatz', { x: 0, y: 0 }, 'Grid offset', 'px'),
    ],
  }),
  painted('cellPattern', 'Zellmuster', ['#1e3a5f', '#0ea5e9'], {
    description: 'Voronoi-basiertes Zellmuster (8 Varianten)',
    tags: ['cell', 'voronoi', 'zelle', 'crystal', 'pattern', 'procedural', 'bubbles', 'tubular'],
    isOverlay: true,
    parameters: [
      select('type', 'Typ', 'cells', 'Cell type', {
        cells: 'Zellen',
        crystals: 'Kristalle',
        plates: 'Platten',
        bubbles: 'Blasen',
        hqCrystals: 'HQ Kristalle',
        mixedCrystals: 'Gemischte Kristalle',
        staticPlate: 'Statische Platten',
        tubular: 'Röhrenförmig',
      }),
      pixels('size', 'Größe', 40, [5, 200], 'Cell size'),
      slider('scatter', 'Streuung', 0.8, [0, 1, 0.05], 'Point scatter'),
      percent('edgeStrength', 'Kantenstärke', 50, 'Edge/border thickness for tubular and crystal modes'),
      still(slider('speed', 'Geschwindigkeit', 0, [0, 10, 0.1], 'Animation speed (0 = static)')),
      percent('opacity', 'Deckkraft', 70, 'Blend opacity with source'),
      still(slider('randomSeed', 'Zufallswert', 42, [0, 9999, 1], 'Random seed')),
    ],
  }),
  drawn('gradientRamp', 'Farbverlauf', ['#3b82f6', '#f97316'], {
    description: 'Zwei-Punkt-Farbverlauf (linear oder radial)',
    tags: ['gradient', 'ramp', 'verlauf', 'linear', 'radial'],
    isOverlay: true,
    parameters: [
      point('startPoint', 'Startpunkt', { x: 0, y: 0.5 }, 'Gradient start'),
      point('endPoint', 'Endpunkt', { x: 1, y: 0.5 }, 'Gradient end'),
      color('startColor', 'Startfarbe', '#000000', 'Start color'),
      color('endColor', 'Endfarbe', '#ffffff', 'End color'),
      select('rampShape', 'Form', 'linear', 'Gradient shape', { linear: 'Linear', radial: 'Radial' }),
    ],
  }),
]
