/*
 * Checks how the text of a plan is chosen, restored and refused, and how a project gets its name.
 * The restoring rows cut one long plan at different lengths and expect either the whole again or
 * the short text marked as torn.
 */
import { expect, test } from 'vitest'
import { duzProjectNameFromPrompt, planTextFromGateway } from './planText'

/**
 * Sixty lines make well over 2000 characters, so both cuts below fall inside the plan.
 */
const lines = Array.from(
  { length: 60 },
  (_, index) => `Clip [${index}]: Main Track from ${index} for 1 s — a.mp4`,
)
const plan = lines.join('\n')
/**
 * Above the 1000 characters that a beginning needs; the last row takes 900 and so must stay short.
 */
const start = plan.slice(0, 1500)

test.each([
  ['as it is', { instruction: plan }, plan],
  ['from the draft, where only that has it', { app_editing_plan: { plan } }, plan],
  [
    'whole again',
    { instruction: `${start}…`, instruction_truncated: true, app_editing_plan: { summary: 'kurz', plan } },
    plan,
  ],
  [
    'whole again, with other line breaks',
    {
      instruction: `${start.replaceAll('\n', '\r\n')} ...`,
      instruction_truncated: true,
      app_editing_plan: { plan },
    },
    plan,
  ],
  [
    'short, where its beginning could be that of another',
    { instruction: `${plan.slice(0, 900)}…`, instruction_truncated: true, app_editing_plan: { plan } },
    `${plan.slice(0, 900)}…`,
  ],
])('a plan is taken %s', (how, ready, text) => {
  // isTorn is expected from the row's name: only a name that starts with 'short' stands for a torn
  // plan.
  expect(planTextFromGateway(ready)).toMatchObject({ text, isTorn: how.startsWith('short') })
})

test('what is no plan is refused, with its reason', () => {
  expect(() => planTextFromGateway({ instruction: '  ' })).toThrow('ohne `instruction`')
  // One character more than is allowed.
  expect(() => planTextFromGateway({ instruction: 'x'.repeat(200_001) })).toThrow('200001 Zeichen lang')
})

test('a project is named after its request', () => {
  expect(duzProjectNameFromPrompt(' Ein\n Film ')).toBe('Ein Film')
  expect(duzProjectNameFromPrompt('x'.repeat(81))).toBe(`${'x'.repeat(80)}…`)
})
