import { expect, test } from 'vitest'
import { readCaptions, timedWords } from '.'

test('caption files of both kinds are read, whatever writes their lines', () => {
  const srt =
    '\uFEFF2\r\n00:00:03,500 --> 00:00:05,000\r\n<i>Bis</i> bald &amp; wie geht&#39;s\r\n\r\n1\r\n00:00:01,000 --> 00:00:03,000\r\nHallo\r\nWelt\r\n'
  expect(readCaptions(srt)).toEqual([
    { start: 1, end: 3, text: 'Hallo\nWelt' },
    { start: 3.5, end: 5, text: "Bis bald & wie geht's" },
  ])
  const vtt =
    'WEBVTT\n\nNOTE 00:01\n\neins\n01:02.000 --> 01:04.000 line:0\nIch <01:02.500>bin <01:03.000><c>da</c>'
  expect(readCaptions(vtt)).toEqual([
    {
      start: 62,
      end: 64,
      text: 'Ich bin da',
      words: [
        { text: 'Ich', start: 0, end: 0.5 },
        { text: 'bin', start: 0.5, end: 1 },
        { text: 'da', start: 1, end: 2 },
      ],
    },
  ])
  expect(readCaptions('kein Untertitel')).toEqual([])
})

test('words share the time of their caption by their length, and keep times that are known', () => {
  const words = timedWords('ab abcdefg', 11)
  expect(words).toEqual([
    { text: 'ab', start: 0, end: 3 },
    { text: 'abcdefg', start: 3, end: 11 },
  ])
  expect(timedWords('Ab dann', 5, words)).toEqual([
    { text: 'Ab', start: 0, end: 3 },
    { text: 'dann', start: 3, end: 11 },
  ])
  expect(timedWords('', 5)).toEqual([])
})
