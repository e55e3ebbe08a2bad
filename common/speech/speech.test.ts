import { expect, test } from 'vitest'
import { DELIVERY_TAG_SYNONYMS, DELIVERY_TAGS, deliveryPrefix, deliveryTags, stripDeliveryTags } from '.'

test('every word for a way to say a line leads to one that speech services know', () => {
  expect([...DELIVERY_TAG_SYNONYMS.values()].filter((tag) => !DELIVERY_TAGS.includes(tag))).toEqual([])
})

test.each([
  ['worried; [angry] [sad], calm', ['nervous', 'angry', 'sad']],
  [
    ['angry', 'furious', 'sad'],
    ['angry', 'sad'],
  ],
  ['angry sad', []],
  [['[Clears Throat]', 'giggles'], ['clears throat']],
  [7, []],
])('ways to say a line: %j', (words, tags) => {
  expect(deliveryTags(words)).toEqual(tags)
})

test('tags stand in front of a line and come off again', () => {
  const spoken = `${deliveryPrefix(['calm', 'pause'])}Komm [3] herein.`
  expect(spoken).toBe('[calm][pause] Komm [3] herein.')
  expect(stripDeliveryTags(spoken)).toBe('Komm [3] herein.')
  expect(stripDeliveryTags('[Müde] Komm. [gülerek] [lacht] Ja.')).toBe('Komm. Ja.')
})
