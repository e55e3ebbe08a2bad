import { expect, test, vi } from 'vitest'
import { linkReason } from './linkReasons'

test.each([
  ["[youtube] x1: Sign in to confirm you're not a bot.", /verlangt eine Anmeldung/],
  ['[youtube] x1: Sign in to confirm your age', /Erwachsene/],
  ['[tiktok] 7: HTTP Error 429: Too Many Requests', /in ein paar Minuten/],
  ['[youtube] x1: Video unavailable', /gibt es dort nicht mehr/],
  [
    '[youtube] x1: unable to download video data: HTTP Error 403: Forbidden',
    /ließ sich von dieser Seite nicht/,
  ],
  ['[youtube] x1: unable to write data: [Errno 28] No space left on device', /^Der Datenträger ist voll/],
  ['not one video (a channel, playlist or profile)', /eines einzelnen/],
  ['[generic] Something odd happened', /ließ sich von dieser Seite nicht laden/],
  ['getaddrinfo ENOTFOUND gibtsnicht.invalid', /nicht erreichbar|keine Verbindung|gibt es nicht/],
  ['Das Video ist 90 Minuten lang.', /^Das Video ist 90 Minuten lang\.$/],
  ['Das ist kein Link.', /^Das ist kein Link\.$/],
])('%s is told in German', (said, words) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(linkReason(said)).toMatch(words)
})
