import { escapeMarkup } from '@/common/text'

export interface AdmObject {
  name: string
  /** -1 to 1, to the right, to the front and up. */
  x: number
  y: number
  z: number
  /** Part of a full circle. */
  size: number
  /** Decibels. */
  gain: number
}

interface AdmMix {
  bed: { layout: string }
  objects: readonly AdmObject[]
}

export const ADM_BED_CHANNELS: Readonly<Record<string, number>> = {
  '2.0': 2,
  '5.1': 6,
  '7.1': 8,
  '5.1.2': 8,
  '5.1.4': 10,
  '7.1.2': 10,
  '7.1.4': 12,
}

const DEGREES = 180 / Math.PI

const numbered = (prefix: string, number: number, digits = 4) =>
  `${prefix}_${String(number).padStart(digits, '0')}`
const indented = (spaces: number, lines: readonly string[]) =>
  lines.map((line) => line && ' '.repeat(spaces) + line)
const element = (name: string, attributes: Record<string, string>, content: readonly string[]) => [
  `<${name}${Object.entries(attributes)
    .map(([key, value]) => ` ${key}="${escapeMarkup(value)}"`)
    .join('')}>`,
  ...indented(2, content),
  `</${name}>`,
]

function objectLines({ name, x, y, z, size, gain }: AdmObject, index: number, bedChannels: number) {
  const content = numbered('ACO', 1002 + index)
  const object = numbered('AO', 1002 + index)
  const place = {
    // Angles count to the left there.
    azimuth: Math.atan2(-x, y) * DEGREES,
    elevation: Math.asin(Math.max(-1, Math.min(1, z))) * DEGREES,
    distance: Math.hypot(x, y, z),
  }
  return [
    '',
    // Two hyphens in a row would end the comment early.
    `<!-- Object: ${name.replace(/-(?=-)/g, '- ')} -->`,
    ...element('audioContent', { audioContentID: content, audioContentName: name }, [
      `<audioObjectIDRef>${object}</audioObjectIDRef>`,
    ]),
    '',
    ...element('audioObject', { audioObjectID: object, audioObjectName: name }, [
      `<audioTrackUIDRef>${numbered('ATU', bedChannels + index + 1, 8)}</audioTrackUIDRef>`,
    ]),
    '',
    ...element('audioBlockFormat', { audioBlockFormatID: `${numbered('AB', 1002 + index)}_00000001` }, [
      ...Object.entries(place).map(([key, value]) => `<position coordinate="${key}">${value}</position>`),
      `<width>${size * 360}</width>`,
      `<gain>${10 ** (gain / 20)}</gain>`,
    ]),
  ]
}

/** Describes an object-based mix as an EBU Core document. */
export function generateADMMetadata({ bed: { layout }, objects }: AdmMix): string {
  const channels = ADM_BED_CHANNELS[layout] ?? 8
  const objectContents = objects.map(
    (_, index) => `<audioContentIDRef>${numbered('ACO', 1002 + index)}</audioContentIDRef>`,
  )
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<ebuCoreMain xmlns="urn:ebu:metadata-schema:ebucore"',
    '  xmlns:adm="urn:ebu:metadata-schema:adm">',
    '  <coreMetadata>',
    '    <format>',
    '      <audioFormatExtended>',
    ...indented(8, [
      '<!-- Programme -->',
      ...element('audioProgramme', { audioProgrammeID: 'APR_1001', audioProgrammeName: 'Atmos Mix' }, [
        '<audioContentIDRef>ACO_1001</audioContentIDRef>',
        ...(objectContents.length > 0 ? objectContents : ['']),
      ]),
      '',
      '<!-- Bed Content -->',
      ...element('audioContent', { audioContentID: 'ACO_1001', audioContentName: 'Bed' }, [
        '<audioObjectIDRef>AO_1001</audioObjectIDRef>',
      ]),
      '',
      '<!-- Bed Object -->',
      ...element(
        'audioObject',
        { audioObjectID: 'AO_1001', audioObjectName: `Bed_${layout}` },
        Array.from(
          { length: channels },
          (_, index) => `<audioPackFormatIDRef>${numbered('AP', index + 1)}</audioPackFormatIDRef>`,
        ),
      ),
      '',
      ...objects.flatMap((object, index) => objectLines(object, index, channels)),
      '',
    ]),
    '      </audioFormatExtended>',
    '    </format>',
    '  </coreMetadata>',
    '</ebuCoreMain>',
  ].join('\n')
}
