/**
 * Lists the ready-made motions with the texts and limits of their parameters, and turns a chosen
 * one into an expression. Small helpers build the entries: one makes a number parameter, one the
 * parameters that both loops share, one the entry itself. The finished list is plain data that
 * computes no motion. presetExpression then keeps only the id and the default of each parameter,
 * so ranges and descriptions never reach the expression.
 */
interface NumberParam {
  type: 'number'
  default: number
  min: number
  max: number
  step: number
  description: string
}

/**
 * A choice among fixed texts. The type doesn't tie the default to the options, so whoever changes
 * the options must keep the default among them.
 */
interface SelectParam {
  type: 'select'
  default: string
  options: readonly string[]
  description: string
}

/**
 * The type field tells the two apart: checking it narrows the default to a number or a text, and
 * gives access to either the range or the options.
 */
type ExpressionParamSpec = NumberParam | SelectParam

interface ExpressionPreset {
  /** What the engine calls it. */
  id: string
  name: string
  description: string
  /**
   * The keys end up as parameter names in the expression, and the code that computes the motion
   * reads them by name: loops.ts asks for loopType and numLoops. A key renamed only here would
   * raise no error there, since a missing parameter quietly takes its fallback.
   */
  params: Readonly<Record<string, ExpressionParamSpec>>
}

/**
 * Takes the range as one tuple to keep the entries short: 30 with [1, 500, 1] becomes default 30,
 * min 1, max 500, step 1. Nothing here compares the default with the range, so a new entry has to
 * respect it by itself.
 */
const number = (
  initial: number,
  [min, max, step]: [min: number, max: number, step: number],
  description: string,
): NumberParam => ({ type: 'number', default: initial, min, max, step, description })

/**
 * Both option lists must contain "cycle", the default set here. The const assertion keeps the type
 * field from widening to string, which would no longer fit SelectParam. With numLoops at 0,
 * repeated in loops.ts sets no cap on the time past the keyframes.
 */
const loopParams = (options: readonly string[], description: string) => ({
  loopType: { type: 'select', default: 'cycle', options, description } as const,
  numLoops: number(0, [0, 100, 1], '0 wiederholt ohne Ende'),
})

/**
 * Sine and cosine wave hold this same object, so a change here reaches both. Their equal defaults
 * matter: the circle that the cosine text promises needs the same amplitude and frequency on both
 * axes.
 */
const WAVE = {
  amplitude: number(30, [1, 500, 1], 'Höhe der Welle'),
  frequency: number(1, [0.1, 10, 0.1], 'Durchgänge pro Sekunde'),
  phase: number(0, [0, 360, 1], 'Wo die Welle beginnt, in Grad'),
}

/**
 * The first three arguments are all strings, so a mixed-up order would still compile. The id comes
 * first because it, not the shown name, becomes the type of the expression.
 */
const preset = (
  id: string,
  name: string,
  description: string,
  params: ExpressionPreset['params'],
): ExpressionPreset => ({ id, name, description, params })

/** Motions that can be picked by name. */
export const expressionPresets: readonly ExpressionPreset[] = [
  preset('wiggle', 'Wiggle', 'Der Wert schwankt zufällig um seinen Ausgangswert', {
    frequency: number(3, [0.1, 30, 0.1], 'Bewegungen pro Sekunde'),
    amplitude: number(50, [0, 500, 1], 'Weiteste Abweichung vom Ausgangswert'),
    octaves: number(1, [1, 4, 1], 'Wie viele feinere Bewegungen dazukommen'),
    seed: number(0, [0, 999, 1], 'Eine andere Zahl gibt eine andere Bewegung'),
  }),
  preset('bounce', 'Bounce', 'Der Wert springt nach dem Keyframe ab, jedes Mal niedriger', {
    bounceHeight: number(100, [10, 500, 1], 'Höhe des ersten Sprungs'),
    bounces: number(4, [1, 12, 1], 'Anzahl der Sprünge'),
    damping: number(0.6, [0.1, 0.95, 0.05], 'Wie viel Schwung nach jedem Sprung bleibt (0 bis 1)'),
    duration: number(1.5, [0.2, 5, 0.1], 'Dauer aller Sprünge in Sekunden'),
  }),
  preset('elastic', 'Elastic', 'Schwingt federnd über das Ziel hinaus und beruhigt sich', {
    amplitude: number(40, [5, 200, 1], 'Wie weit über das Ziel'),
    frequency: number(3, [1, 10, 0.5], 'Schwingungen pro Sekunde'),
    decay: number(5, [1, 20, 0.5], 'Wie schnell das Schwingen nachlässt'),
  }),
  preset('spring', 'Spring', 'Eine Feder, die am Ziel zur Ruhe kommt', {
    mass: number(1, [0.1, 5, 0.1], 'Gewicht: Schweres bewegt sich langsamer'),
    stiffness: number(100, [10, 500, 10], 'Härte der Feder'),
    damping: number(10, [1, 50, 1], 'Reibung'),
  }),
  preset('overshoot', 'Overshoot', 'Geht über das Ziel hinaus und kehrt zurück, einfacher als „Elastic“', {
    overshootAmount: number(20, [5, 100, 1], 'Wie weit über das Ziel, in Prozent'),
    oscillations: number(2, [1, 6, 1], 'Wie oft es hin- und herschwingt'),
    duration: number(0.8, [0.2, 3, 0.1], 'Dauer in Sekunden, bis es ruht'),
  }),
  preset(
    'loopOut',
    'Loop Out',
    'Wiederholt die Bewegung nach dem letzten Keyframe',
    loopParams(
      ['cycle', 'pingpong', 'offset', 'continue'],
      'cycle wiederholt, pingpong kehrt um, offset geht jedes Mal weiter, continue behält das letzte Tempo',
    ),
  ),
  preset(
    'loopIn',
    'Loop In',
    'Wiederholt die Bewegung vor dem ersten Keyframe',
    loopParams(
      ['cycle', 'pingpong', 'offset'],
      'cycle wiederholt, pingpong kehrt um, offset geht jedes Mal weiter',
    ),
  ),
  preset('sineWave', 'Sine Wave', 'Schwingt weich, etwa zum Schweben oder Atmen', WAVE),
  preset(
    'cosineWave',
    'Cosine Wave',
    'Wie „Sine Wave“, beginnt aber ganz oben; beide zusammen ergeben einen Kreis',
    WAVE,
  ),
  preset('pulse', 'Pulse', 'Schlägt regelmäßig aus, etwa für Herzschlag oder Blitze', {
    amplitude: number(100, [1, 500, 1], 'Stärke des Ausschlags'),
    frequency: number(2, [0.1, 10, 0.1], 'Ausschläge pro Sekunde'),
    sharpness: number(5, [1, 20, 1], 'Wie kurz jeder Ausschlag ist'),
  }),
  preset('decay', 'Decay', 'Fällt vom Ausgangswert auf null, erst schnell, dann langsam', {
    speed: number(3, [0.5, 20, 0.5], 'Wie schnell der Wert fällt'),
  }),
  preset('inertia', 'Inertia', 'Gleitet nach dem letzten Keyframe weiter und wird langsamer', {
    friction: number(0.9, [0.5, 0.99, 0.01], 'Wie weit es gleitet: Mehr bremst weniger'),
  }),
  preset('smoothRandom', 'Smooth Random', 'Schwankt weich und zufällig, ruhiger als „Wiggle“', {
    amplitude: number(20, [1, 200, 1], 'Weiteste Abweichung'),
    speed: number(1, [0.1, 5, 0.1], 'Wie schnell sich der Wert ändert'),
    seed: number(0, [0, 999, 1], 'Eine andere Zahl gibt eine andere Bewegung'),
  }),
  preset('step', 'Step', 'Springt zwischen festen Stufen, wie bei alten Computerspielen', {
    steps: number(4, [2, 20, 1], 'Anzahl der Stufen'),
    amplitude: number(50, [1, 500, 1], 'Abstand von der untersten zur obersten Stufe'),
    frequency: number(2, [0.1, 10, 0.1], 'Durchgänge pro Sekunde'),
  }),
  preset('noise', 'Noise', 'Schwankt natürlich und zufällig, mit mehr Einzelheiten als „Smooth Random“', {
    amplitude: number(30, [1, 200, 1], 'Weiteste Abweichung'),
    frequency: number(1, [0.1, 5, 0.1], 'Bewegungen pro Sekunde'),
    octaves: number(2, [1, 4, 1], 'Wie viele feinere Bewegungen dazukommen'),
    seed: number(0, [0, 999, 1], 'Eine andere Zahl gibt eine andere Bewegung'),
  }),
  preset(
    'followThrough',
    'Follow Through',
    'Schwingt nach dem Keyframe aus wie etwas, das gerade angekommen ist',
    {
      springiness: number(8, [1, 20, 1], 'Wie schnell es schwingt'),
      damping: number(6, [1, 20, 1], 'Wie schnell es sich beruhigt'),
    },
  ),
]

/**
 * The sine wave, for example, becomes type "sineWave" with amplitude 30, frequency 1 and phase 0.
 * Each call builds a new params object, so changing the values of one expression leaves the preset
 * and other expressions as they are.
 */
export const presetExpression = ({ id, params }: ExpressionPreset) => ({
  type: id,
  params: Object.fromEntries(Object.entries(params).map(([name, spec]) => [name, spec.default])),
})
