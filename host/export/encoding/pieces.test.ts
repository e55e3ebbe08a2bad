/*
 * Runs two pieces through `createPieces`, one with planned faults, and checks what `finish`
 * returns, which ranges stay and how often each was made.
 */
import { expect, test, vi } from 'vitest'
import { createPieces } from './pieces'

/**
 * The code, not the message, is what `isKilled` looks at.
 */
const KILL = Object.assign(new Error('killed with signal SIGKILL'), { code: 'KILLED' })
const FAULT = new Error('4 of 9 frames were written')

test.each([
  ['is ended by the system three times', [KILL, KILL, KILL], true],
  ['fails once', [FAULT], true],
  ['FFmpeg can’t make', [FAULT, FAULT], false],
])('a piece that %s is made once more, alone, and the others stay', async (_, faults, isMade) => {
  const pieces = createPieces({
    atOnce: 2,
    log: () => {},
    onRefused: () => {},
    signal: new AbortController().signal,
  })
  const [one, other] = [
    { from: 0, to: 9 },
    { from: 9, to: 18 },
  ]
  // A copy, as `shift` empties it while `faults.length` is needed below.
  const left = [...faults]
  const [make, makeOther] = [
    vi.fn(async () => {
      const fault = left.shift()
      if (fault) throw fault
    }),
    vi.fn(async () => {}),
  ]
  pieces.add(one, make)
  pieces.add(other, makeOther)
  expect(await pieces.finish()).toEqual(isMade ? [] : [one])
  expect(pieces.ranges).toEqual(isMade ? [one, other] : [other])
  // Three kills make four calls: one from `add`, three within `finish`.
  expect([make, makeOther].map((work) => work.mock.calls.length)).toEqual([
    faults.length + (isMade ? 1 : 0),
    1,
  ])
})
