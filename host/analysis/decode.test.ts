import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-decode-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** Counts what the engine reads; it needs no more of its packages than this. */
const PROGRAM = `
import math, os, sys, types
# The engine keeps the usual one for its messages.
out = os.fdopen(os.dup(1), "w")
sys.dont_write_bytecode = True
sys.modules["numpy"] = types.SimpleNamespace(
    prod=math.prod, uint8=1, float32=4, frombuffer=lambda data, kind: types.SimpleNamespace(reshape=lambda shape: data)
)
sys.path.insert(0, ${JSON.stringify(resolve('engines'))})
from vdm2_engine import decode
from vdm2_engine.wire import EngineError
try:
    film = decode.frames("film", (2, 2), 1, gray=True, needed=True)
    print(len(list(film)), len(list(decode.samples("film", "", 1))), file=out)
except EngineError as error:
    print(error, file=out)
`

// A grey picture of 2 × 2 takes four bytes, so eight bytes are two pictures; as sound the same
// eight come as one block. An exit code is forgiven once something was read, but a signal is not:
// Python reports signal 9 as -9.
test.each([
  ['to its end', 'printf 12345678', '2 1'],
  ['as far as a mostly damaged file goes', 'printf 12345678; exit 69', '2 1'],
  ['not at all when nothing of it can be read', 'exit 69', 'ended with 69'],
  ['not by half when its decoder is ended midway', 'printf 12345678; kill -9 $$', 'ended with -9'],
])('a film is analysed %s', (_, script, expected) => {
  const decoder = join(folder, 'decoder')
  writeFileSync(decoder, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  // The engine takes its decoder from this variable, so the script above is run for pictures and
  // for sound.
  const env = { ...process.env, VDM2_FFMPEG: decoder }
  expect(execFileSync('python3', ['-c', PROGRAM], { encoding: 'utf8', env })).toContain(expected)
})
