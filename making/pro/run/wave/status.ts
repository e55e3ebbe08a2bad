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

/** Hands on what a build says, with the step that it is in. */
function stepStatus(
  tell: (text: string, status: { statusText: string; step: BuildStep; stepStartedAt: number }) => void,
  onChange?: (step: BuildStep, before: BuildStep | null) => void,
  now = Date.now,
): (text: string) => void {
  let step: BuildStep | null = null
  let stepStartedAt = now()
  return (statusText) => {
    const next = stepOfStatus(statusText)
    if (next !== step) {
      stepStartedAt = now()
      onChange?.(next, step)
      step = next
    }
    tell(statusText, { statusText, step: next, stepStartedAt })
  }
}

/** Tells what a build does, on its card and in the times of the run; `when` says which build it is. */
export function statusOn(chat: RunChat, cardId: string, when: string): (text: string) => void {
  const named = (step: BuildStep) => `${STEP_NAMES[step]} (${when})`
  return stepStatus(
    (text, status) => {
      chat.label(text)
      chat.patch(cardId, { ...status })
    },
    (step, before) => {
      if (before) chat.clock.end(named(before))
      chat.clock.start(named(step))
    },
  )
}
