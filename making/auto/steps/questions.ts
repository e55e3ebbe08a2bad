import { aspectRatioById } from '@/common/geometry'
import {
  answeredBefore,
  CRAFT_KINDS,
  type CraftDecision,
  musicWordFromAnswer,
  textStyleFromAnswer,
  topicFromAnswer,
  voiceFromAnswer,
} from '@/making/craft'
import type { CraftAnswer } from '@/making/runs'
import type { AutoBrief } from '../brief'
import type { AutoStep } from '../deps'
import type { AutoVideoManifest } from '../records'

type Settle = (answer: CraftAnswer, brief: AutoBrief) => Partial<AutoBrief>

/** What each answer changes in the order. */
const SETTLE: Readonly<Record<CraftDecision, Settle>> = {
  topic(answer, { prompt }) {
    const topic = topicFromAnswer(answer)
    return topic ? { prompt: `${prompt}\n${topic}`.trim() } : {}
  },
  voice: (answer, { chosen }) => ({
    ...voiceFromAnswer(answer),
    ...(!answer.auto && { chosen: { ...chosen, fields: [...(chosen?.fields ?? []), 'voiceId'] } }),
  }),
  text_style(answer, { ratioId, subtitleStyle }) {
    const style = textStyleFromAnswer(answer, { frameHeight: aspectRatioById(ratioId)?.height ?? 1080 })
    return style ? { subtitles: true, subtitleStyle: { ...subtitleStyle, ...style } } : {}
  },
  music(answer) {
    const musicWord = musicWordFromAnswer(answer)
    return musicWord === null ? {} : { musicWord }
  },
}

/** An order with all that was answered of it; some answers a film itself needs only at its end. */
export async function answeredOrder({
  brief,
  answers = {},
  steps,
}: Pick<AutoVideoManifest, 'brief' | 'answers' | 'steps'>): Promise<AutoBrief> {
  const craft = answeredBefore(answers)
  let order = brief
  for (const kind of CRAFT_KINDS) {
    const answer = steps?.done.includes(`ask-${kind}`) ? null : await craft.settle(kind)
    if (answer) order = { ...order, ...SETTLE[kind](answer, order) }
  }
  return order
}

/** Who names music wants some, also where the script has none. */
function withMusic({ storyboard, brief }: AutoVideoManifest): Partial<AutoVideoManifest> {
  if (!storyboard || !brief.musicWord || storyboard.music?.present) return {}
  const music = { intensity: 'mid' as const, ...storyboard.music, present: true, mood: brief.musicWord }
  return { storyboard: { ...storyboard, music } }
}

/** The model thinks about what the order leaves open; nobody has been asked yet. */
export const findQuestions: AutoStep = {
  id: 'find-questions',
  label: () => 'Überlegt, was noch offen ist',
  async run(_run, { craft }) {
    await craft?.ready
    return {}
  },
}

/** Waits for an answer where the film needs it; others have the lane meanwhile. */
const question = (kind: CraftDecision): AutoStep => ({
  id: `ask-${kind}`,
  label: () => 'Wartet auf deine Antwort',
  async run(run, { craft }, ctl) {
    if (!craft) return {}
    // Whoever waits gives its turn to others, and may get it back late.
    const settle = () => craft.settle(kind)
    const answer = craft.isOpen(kind) ? await ctl.waitForUser(settle) : await settle()
    if (!answer) return {}
    const brief = { ...run.brief, ...SETTLE[kind](answer, run.brief) }
    return { brief, ...(kind === 'music' && withMusic({ ...run, brief })) }
  },
})

export const askTopic = question('topic')
export const askVoice = question('voice')
export const askTextStyle = question('text_style')
export const askMusic = question('music')
