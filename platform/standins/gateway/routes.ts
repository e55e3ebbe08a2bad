/*
 * Builds the default answers of a gateway: answersOf returns one function that turns a path, query
 * and body into a plain value. A table of fixed paths is consulted first; what it does not hold is
 * read as a path below /v1/pro/runs and answered from the runs map, which the caller fills and
 * this code only reads. Failures come back as Refusal values and are not thrown, so the caller has
 * to recognise them by their status and detail.
 */
import type { DirectorMove, GatewayOptions, KeptRun } from './types'

type Body = Record<string, unknown>
interface Question {
  path: string
  query: Record<string, string>
  body: Body
}

export interface Refusal {
  status: number
  detail: string
}
const refuse = (status: number, detail: string): Refusal => ({ status, detail })

/** One cut, and nothing more to do once it stands. */
const plansOnce: NonNullable<GatewayOptions['director']> = ({ state, timeline, probe }): DirectorMove => {
  // A step that carries a probe or a timeline ends the film with its state unchanged. Any other
  // step gets a plan, and a copy of the state with one more empty wave.
  if (probe || timeline) return { move: 'done', state }
  return {
    move: 'plan',
    state: { ...state, waves: [...(state.waves ?? []), {}] },
    prompt: String(state.prompt),
  }
}

/** The quickest look that tells when who speaks. */
const LOOK = { why: 'Überblick', vdm2: { only: ['probe', 'shots'] } }

/** A service that reads little into anything: what tests need beyond that they say themselves. */
export function answersOf({ director = plansOnce }: GatewayOptions, runs: ReadonlyMap<string, KeptRun>) {
  const fixed: Record<string, (question: Question) => unknown> = {
    '/health': () => ({ ok: true }),
    '/v1/models': () => ({ data: [] }),
    '/v1/pro/diagnose': () => ({ duz: 'not needed', analysis_source: 'vdm2', analysis_sources: ['vdm2'] }),
    '/v1/pro/request/read': ({ body }) => ({ request: { prompt: body.prompt, read_by: 'none' } }),
    '/v1/pro/analysis-skim': ({ query }) => ({
      reference: LOOK,
      targets: (query.target_durations ?? '').split(',').map(() => LOOK),
    }),
    '/v1/pro/analysis-plan': ({ body }) => ({
      kind: 'other',
      kind_why: 'Nichts Besonderes',
      reference: LOOK,
      targets: ((body.targets ?? []) as unknown[]).map(() => LOOK),
    }),
    '/v1/pro/director/step': ({ body }) => director(body as never),
    '/v1/pro/music/rank': ({ body }) => {
      // Scores follow the order given: three candidates get 1, 1/2 and 1/3, so the first ranks
      // highest.
      const ids = ((body.candidates ?? []) as { id: string }[]).map(({ id }) => id)
      return {
        scores: Object.fromEntries(ids.map((id, index) => [id, 1 / (index + 1)])),
        starts: Object.fromEntries(ids.map((id) => [id, 0])),
      }
    },
    '/v1/pro/cutout': ({ body }) => ({ png_b64: body.image_b64, width: 1, height: 1 }),
    '/v1/pro/principles': ({ query }) => ({ text: query.keys ? `Rules for ${query.keys}` : 'Rules' }),
    '/v1/auto/reference-style': () => ({
      style_bible: { look: 'warm and quiet', palette: ['#aa7744', '#223344'], camera: 'on a tripod' },
      category: 'vlog',
      written_by: 'rules',
      request_id: 'style-1',
    }),
    '/v1/pro/runs/latest': ({ query }) => latest(runs, query.target_filename),
    '/v1/pro/runs/match': ({ body }) => latest(runs, String(body.target_filename)),
  }
  return (question: Question): unknown => {
    // The table goes first, so that runs/latest and runs/match are not taken for the ids of runs.
    const answer = fixed[question.path]
    if (answer) return answer(question)
    // /v1/pro/runs/r1/parts/plan gives the id r1 and the rest parts/plan; /v1/pro/runs/r1 leaves
    // the rest empty. Without a match the id is undefined, which ends in the 404 below.
    const [, id, rest = ''] = /^\/v1\/pro\/runs\/([^/]+)(?:\/(.+))?$/.exec(question.path) ?? []
    const run = id && runs.get(decodeURIComponent(id))
    if (!run) return refuse(404, 'not found')
    if (!rest) return { request_id: id }
    if (rest === 'result-check') return { ok: true, pictures: [], captions: { checked: false } }
    const part = decodeURIComponent(rest.replace('parts/', ''))
    // The part cut-video is looked up among the videos as cut.
    const video = run.videos?.[part.replace(/-video$/, '')]
    if (part.endsWith('-video')) return video ?? refuse(404, `no video ${part}`)
    return part in run.parts ? run.parts[part] : refuse(404, `no part ${part}`)
  }
}

function latest(runs: ReadonlyMap<string, KeptRun>, name: string | undefined) {
  // A Map keeps the order of insertion, so searching from the end finds the run added last that
  // has this target. Without a name nothing matches.
  const found = [...runs].findLast(([, { targets }]) => name && targets?.includes(name))
  return found ? { request_id: found[0], prompt: found[1].prompt } : refuse(404, 'no run')
}
