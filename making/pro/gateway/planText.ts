/*
 * Gets the text of the plan out of a plan_ready event and makes a project name from a prompt. When
 * the gateway marks its instruction as truncated, planTextFromGateway looks in the attached draft
 * for a longer text that begins the same way and takes that. A plan that is missing, blank or too
 * long is thrown out, while one that stays cut is returned and marked as torn.
 */
import type { PlanReady } from '../plan/ready'

/** The longest plan that is carried out. */
const DUZ_INSTRUCTION_MAX_CHARS = 200_000
/** A shorter beginning may be that of another text. */
const LEAST_BEGINNING = 1000

export interface PlanText {
  text: string
  /** The gateway had shortened the plan; here is the whole. */
  restored: { gatewayChars: number; sentChars: number } | null
  /** It was shortened, and nobody has the rest. */
  isTorn: boolean
}

const oneBreak = (text: string) => text.replaceAll('\r\n', '\n')

/**
 * Returns the first candidate that is longer than the cut text and starts with one of its
 * beginnings, or null. Line breaks are made equal on both sides for the comparison only; the
 * candidate is returned as it was.
 */
function pickUntruncatedInstruction(truncated: string, candidates: readonly unknown[]): string | null {
  const whole = oneBreak(truncated).trimEnd()
  if (!whole) return null
  // Takes off the marks of the cut, which the full text does not have at that place.
  const unmarked = whole.replace(/(?:\s|…|\.\.\.)+$/, '')
  // Its last line may have been cut within a word.
  const lastBreak = unmarked.lastIndexOf('\n')
  // Of 1500 characters and a '…' this tries all 1501, then the 1500, then those up to the last
  // line break. Any that falls below 1000 is dropped.
  const beginnings = [whole, unmarked, lastBreak > 0 ? unmarked.slice(0, lastBreak) : ''].filter(
    (text) => text.length >= LEAST_BEGINNING,
  )
  const found = candidates.find((candidate) => {
    if (typeof candidate !== 'string') return false
    const text = oneBreak(candidate)
    return text.length > whole.length && beginnings.some((beginning) => text.startsWith(beginning))
  })
  return (found as string | undefined) ?? null
}

export function planTextFromGateway({
  instruction,
  instruction_truncated,
  app_editing_plan: plan,
}: PlanReady): PlanText {
  // The draft's plan steps in only for a missing instruction; a blank one is kept and refused
  // below.
  const given = instruction ?? plan?.plan
  if (given === undefined || given === null || !String(given).trim())
    throw new Error(
      'Das Gateway hat plan_ready ohne `instruction` geschickt — ohne sie gibt es keinen Schnittplan, der ausgeführt werden könnte.',
    )
  const sent = String(given)
  const whole = instruction_truncated
    ? pickUntruncatedInstruction(sent, [plan?.plan, plan?.summary, plan?.instruction])
    : null
  const text = whole ?? sent
  // Measured after restoring, since a short instruction may have grown into a long plan.
  if (text.length > DUZ_INSTRUCTION_MAX_CHARS)
    throw new Error(
      `Der Schnittplan ist ${text.length} Zeichen lang, maximal sind ${DUZ_INSTRUCTION_MAX_CHARS} erlaubt. Das ist keine Plan-Länge — vermutlich wurde das falsche Feld gesendet (editing_plan.instruction statt plan_ready.instruction).`,
    )
  const isTorn = instruction_truncated === true && whole === null
  return { text, isTorn, restored: whole ? { gatewayChars: sent.length, sentChars: whole.length } : null }
}

const MOST_OF_NAME = 80

export function duzProjectNameFromPrompt(prompt: string): string {
  const name = prompt.replace(/\s+/g, ' ').trim() || 'KI-Chat Video'
  // 80 characters stay as they are; 81 become the first 80 and a '…'.
  return name.length > MOST_OF_NAME ? `${name.slice(0, MOST_OF_NAME)}…` : name
}
