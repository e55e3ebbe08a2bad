/*
 * Starts a separate graphic project from a described wish and never touches the project that is
 * open. The factory closes over the callback that does the starting; without one the tool still
 * exists, but its runs are refused. A run tidies the model's input, waits for the callback and
 * turns a failed answer into a refusal.
 */
import { lookUp, textIn } from '@/common/basics'
import { ratioIn } from '@/common/plan'
import type { RunTool } from '../../types'
import { refuse } from '../input'

/**
 * The keys are also the values that the input schema lists, so a format added here is offered to
 * the model at once.
 */
const GRAPHIC_FORMATS = {
  '16:9': { width: 1920, height: 1080 },
  '9:16': { width: 1080, height: 1920 },
  '1:1': { width: 1080, height: 1080 },
} as const

type StartInNewProject = (run: {
  prompt: string
  name: string
  resolution: { width: number; height: number }
}) => Promise<{ ok: boolean; projectName?: string; error?: string }>

/** For runs that can start another one in a project of its own. */
export const createGraphicTool = (startInNewProject?: StartInNewProject): RunTool => ({
  name: 'create_graphic',
  description: [
    'Create a NEW graphic project (Grafik-Editor: shapes, colours, keyframe animation, exported as video)',
    'with its own chat, and draw what the user described there. Use it when the user asks for a graphic,',
    'an animated shape, a logo animation, a lower third or a title card as its own project. It does not',
    "change the open project. Pass the user's description as `prompt`. Only after {ok:true} tell the user,",
    'in German, that the graphic project was created and is being drawn there.',
  ].join(' '),
  input: {
    prompt: { type: 'string', description: "What to draw and animate, in the user's own words." },
    name: { type: 'string', description: 'A short name for the graphic project.' },
    format: {
      type: 'string',
      enum: Object.keys(GRAPHIC_FORMATS),
      words: ratioIn,
      description: 'Canvas format. Default 16:9.',
    },
  },
  required: ['prompt'],
  touchesLiveTimeline: false,
  async run(_, { prompt: given, name: wanted, format }) {
    const prompt = textIn(given) || refuse('prompt is required')
    if (!startInNewProject) return refuse('a new project cannot be created here (no desktop app)')
    const name = textIn(wanted).slice(0, 60)
    // A missing or unknown format falls back to 16:9, so '4:3' gives 1920 × 1080.
    const resolution = lookUp(GRAPHIC_FORMATS, String(format)) ?? GRAPHIC_FORMATS['16:9']
    const answer = await startInNewProject({ prompt, name, resolution })
    if (!answer?.ok) refuse(answer?.error || 'the graphic project could not be created')
    // The name that the new project reports wins over the one wished for; without either the
    // answer holds null.
    return { projectName: answer.projectName || name || null }
  },
})
