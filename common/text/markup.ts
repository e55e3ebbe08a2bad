const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

/** Presentation programs copy line breaks as these. */
const OTHER_BREAKS = /[\v\f]/g
/** No XML can hold them, not even as a number. */
const FORBIDDEN = /[^\t\n\r -\uFFFD]/g

/** Text for XML and HTML, attributes included; caption files know no entities for quotes. */
export const escapeMarkup = (text: string, quotes = true): string =>
  text
    .replace(OTHER_BREAKS, '\n')
    .replace(FORBIDDEN, '')
    .replace(quotes ? /[&<>"']/g : /[&<>]/g, (sign) => ENTITIES[sign]!)

/** The text between the marks. One that never ends is text: whoever looks for its end each time never gets through. */
export const withoutMarkup = (text: string, instead = ''): string => text.replace(/<[^<>]*>/g, instead)
