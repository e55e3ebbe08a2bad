/*
 * Gives text clips their moves, by keyframes, counters and changing words or by ready-made
 * presets. Both tools differ only in the input they describe: each hands its request to `animate`,
 * which finds the clip, has `buildTextClipAnimation` turn the request into actions, and applies
 * these through `editClips`. There is no way for graphics as there is for shapes, since `animate`
 * works on clips alone.
 */
import type { OpenProject } from '@/common/editing'
import { canvasOf } from '@/common/project'
import { buildTextClipAnimation, COUNT_EASINGS } from '../../texts'
import type { AgentTool, ToolInput } from '../../types'
import { clipNamed } from '../input'
import { number, numbers, string, textSteps } from './schema'
import { editClips } from './shapes'

function animate(project: OpenProject, id: string, request: ToolInput) {
  const state = project.state()
  // Throws when no clip has this id, with a message of its own for a graphic, so the builder below
  // always gets a clip.
  const { clip } = clipNamed(state, id)
  // `summary` is meant for the answer and is split off; the rest, with its actions and errors, is
  // what `editClips` takes. `request` is spread last and would win over `clipId`, but both tools
  // have already taken that key out.
  const { summary, ...made } = buildTextClipAnimation(clip, { clipId: id, ...request }, canvasOf(state))
  return editClips(project, made, { clipId: id, ...summary })
}

/**
 * `more` names extra number fields: `in` and `out` ask for a `delay`, `loop` for none. `as const`
 * keeps `'object'` and the other types as literals, where they would otherwise widen to string and
 * no longer fit a field schema.
 */
const preset = (description: string, ...more: string[]) =>
  ({
    type: 'object',
    properties: {
      preset: string,
      seconds: { type: 'number', also: ['duration'] },
      ...numbers(...more),
    },
    bare: 'preset',
    description,
  }) as const

/**
 * Keyframe items are declared as bare objects, so their keys are told only in the description and
 * must be kept in step with the builder there. Its example mixes two origins: `posY` counts from
 * the canvas centre, `hide_below` from the top. On a canvas 1920 px high the centre is at 960, so
 * the text goes from 1317 up to 1242 and crosses the line at 1287. It starts at 0.2 s and arrives
 * at 0.53 s.
 */
export const textTools: readonly AgentTool[] = [
  {
    name: 'animate_text',
    description:
      "Animate a TEXT clip (made with add_clip type text). Every field except clipId is optional: send the ones that match the moves the task describes. keyframes: opacity, posX, posY, scale or rotation over time. text_over_time: the words changing over time (typing on letter by letter, a counter, changing words — each step holds until the next). Entrance/exit/loop presets are a separate tool, text_preset. All times are seconds from the clip's start. posX/posY are canvas px from the canvas centre, like add_clip. A static opacity 0 makes text invisible.",
    input: {
      clipId: {
        type: 'string',
        also: ['id'],
        description: 'The text clip id (from add_clip or list_state).',
      },
      keyframes: {
        type: 'array',
        items: { type: 'object' },
        description:
          'Each {property, from, to, start, duration, easing} or {property, time, value}. property: opacity (0-100), posX, posY, scale (100 = normal), rotation. A move out from behind a line also takes hide_below or hide_above (a canvas y in px, from the top) or hide_right or hide_left (a canvas x in px): the part of the text past that line is not shown, e.g. a name rising out of a bar: {"property": "posY", "from": 357, "to": 282, "start": 0.2, "duration": 0.33, "hide_below": 1287}.',
      },
      count: {
        type: 'object',
        properties: {
          ...numbers('from', 'to', 'start', 'duration', 'decimals'),
          prefix: string,
          suffix: string,
          easing: { type: 'string', enum: COUNT_EASINGS },
          thousands: {},
          decimal: { type: 'string', description: 'The sign before decimals; "," in German.' },
          fps: number,
        },
        description:
          'A number that counts from one value to another, one step per frame: {from, to, start, duration} in seconds, optional prefix ("$"), suffix ("%"), decimals, thousands (the sign between them: "." in German, "," in English), easing (linear, ease-out, …).',
      },
      text_over_time: textSteps(
        'The words shown from each second on, e.g. typing: [{"at": 0, "text": "H"}, {"at": 0.1, "text": "He"}, {"at": 0.2, "text": "Hey"}].',
      ),
    },
    required: ['clipId'],
    changes: true,
    // Keyframes, a count and changing words sent in one call reach the builder together, under the
    // names they have in `input`.
    run: (project, { clipId, ...request }) => animate(project, clipId, request),
  },
  {
    name: 'text_preset',
    description:
      'Give a TEXT clip one of the editor\'s ready-made moves: an entrance (in), an exit (out) or a move that repeats for the whole clip (loop — a pulse keeps the text growing and shrinking the whole time). "none" takes one away. For a text whose moves the task describes with times and values, animate_text keyframes match them more exactly.',
    input: {
      clipId: { type: 'string', also: ['id'], description: 'The text clip id.' },
      in: preset(
        'Entrance preset, for a text the task says comes in with a move, e.g. {"preset": "fade-in", "seconds": 0.5}. Presets: fade-in, slide-in-up, slide-in-down, slide-in-left, slide-in-right, pop-in, zoom-in, bounce-in, rise-in, drop-in, typewriter-in (word by word), …',
        'delay',
      ),
      out: preset(
        'Exit preset, for a text the task says leaves with a move, e.g. {"preset": "fade-out", "seconds": 0.4}.',
        'delay',
      ),
      loop: preset(
        'Repeating preset, for a text the task says keeps moving the whole time, e.g. {"preset": "loop-pulse", "seconds": 1}.',
      ),
    },
    required: ['clipId'],
    changes: true,
    // `in`, `out` and `loop` are passed on under these names, and only they tell the builder which
    // kind of preset is meant. Renaming one here means renaming it there.
    run: (project, { clipId, ...request }) => animate(project, clipId, request),
  },
]
