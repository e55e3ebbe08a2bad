import type { RunChat } from '../progress'

type BuildStep = 'build' | 'pictures' | 'sharp' | 'render'

const STEP_NAMES: Readonly<Record<BuildStep, string>> = {
  build: 'Projekt bauen',
  pictures: 'Bilder und Clips suchen',
  sharp: 'Scharfe Ausschnitte',
  render: 'Rendern',
}

function stepOfStatus(text: string): BuildStep {
  if (/scharfe ausschnitte/i.test(text)) return 'sharp'
  if (/einblendung|außenclip|gesucht: |^bild \d+\/\d+/i.test(text)) return 'pictures'
  return /gerendert|exportiert|render/i.test(text) ? 'render' : 'build'
}

/** Tells what a build does, on its card and in the times of the run; `when` says which build it is. */
export function statusOn(chat: RunChat, cardId: string, when: string): (text: string) => void {
  const named = (one: BuildStep) => `${STEP_NAMES[one]} (${when})`
  let step: BuildStep | null = null
  let stepStartedAt = 0
  return (statusText) => {
    const next = stepOfStatus(statusText)
    if (next !== step) {
      if (step) chat.clock.end(named(step))
      chat.clock.start(named(next))
      step = next
      stepStartedAt = Date.now()
    }
    chat.label(statusText)
    chat.patch(cardId, { statusText, step, stepStartedAt })
  }
}
