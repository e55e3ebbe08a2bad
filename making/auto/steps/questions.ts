import { aspectRatioById } from '@/common/geometry'
import {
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
export const answeredOrder = ({ brief, answers = {}, steps }: AutoVideoManifest): AutoBrief => {
  const changes = (Object.keys(answers) as CraftDecision[]).map((kind) => {
    const answer = answers[kind]
    const isOpen = answer && !('kind' in answer) && !steps?.done.includes(`ask-${kind}`)
    return isOpen && SETTLE[kind](answer, brief)
  })
  return Object.assign({}, brief, ...changes)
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
    return { brief: { ...run.brief, ...SETTLE[kind](answer, run.brief) } }
  },
})

export const askTopic = question('topic')
export const askVoice = question('voice')
export const askTextStyle = question('text_style')
export const askMusic = question('music')
