const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

/** Text for XML and HTML, attributes included; caption files know no entities for quotes. */
export const escapeMarkup = (text: string, quotes = true): string =>
  text.replace(quotes ? /[&<>"']/g : /[&<>]/g, (sign) => ENTITIES[sign]!)

/** The text between the marks. One that never ends is text: whoever looks for its end each time never gets through. */
export const withoutMarkup = (text: string, instead = ''): string => text.replace(/<[^<>]*>/g, instead)
