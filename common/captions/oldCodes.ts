interface Code {
  name: string
  /** For each of its languages the letters beyond the English ones that it uses most. */
  letters: Readonly<Record<string, string>>
  /** Which share of such letters they are in an ordinary text. */
  usual: number
}

const NORDIC = 'åäöæøé'
const CYRILLIC = 'оеаинтсрвлкміь'
const ARABIC = 'اليمنوترهعب'

const LATIN: readonly Code[] = [
  {
    name: 'windows-1252',
    letters: {
      de: 'äöüßé',
      fr: 'éèêëàâçîïôùûœ',
      es: 'áéíóúñüºª',
      it: 'àèéìòù',
      pt: 'ãõáéíóúâêôçà',
      nl: 'éëïèöü',
      da: NORDIC,
      sv: NORDIC,
      no: NORDIC,
      nb: NORDIC,
      fi: NORDIC,
    },
    usual: 1,
  },
  {
    name: 'windows-1250',
    letters: {
      pl: 'ąćęłńóśźż',
      cs: 'áčďéěíňóřšťúůýž',
      sk: 'áäčďéíĺľňóôŕšťúýž',
      hu: 'áéíóöőúüű',
      ro: 'ăâîşţ',
      hr: 'čćđšž',
      sl: 'čšž',
      sr: 'čćđšž',
    },
    usual: 1,
  },
  { name: 'iso-8859-2', letters: { pl: 'ąćęłńóśźż' }, usual: 1 },
  { name: 'windows-1257', letters: { lt: 'ąčęėįšųūž', lv: 'āčēģīķļņšūž' }, usual: 1 },
  { name: 'windows-1254', letters: { tr: 'ışğüöçâî' }, usual: 1 },
]

const OTHERS: readonly Code[] = [
  {
    name: 'windows-1251',
    letters: { ru: CYRILLIC, uk: CYRILLIC, bg: CYRILLIC, sr: CYRILLIC, mk: CYRILLIC, be: CYRILLIC },
    usual: 0.75,
  },
  { name: 'koi8-r', letters: { ru: CYRILLIC }, usual: 0.85 },
  { name: 'ibm866', letters: { ru: CYRILLIC }, usual: 0.85 },
  { name: 'windows-1253', letters: { el: 'αοιετσνηρυκς' }, usual: 0.65 },
  { name: 'windows-1255', letters: { he: 'יוהלאתמבשרנ' }, usual: 0.7 },
  { name: 'windows-1256', letters: { ar: ARABIC, fa: ARABIC, ur: ARABIC }, usual: 0.65 },
  { name: 'windows-874', letters: { th: 'านรอกเงมยลวดทส่้ีัิ' }, usual: 0.75 },
  { name: 'shift_jis', letters: { ja: 'のにはをたがでてとしいれなうかるすまも' }, usual: 0.5 },
  { name: 'euc-kr', letters: { ko: '이다는가을를의에고하지도나그은서니어요습' }, usual: 0.35 },
  { name: 'gb18030', letters: { zh: '的一是不了我你在有他这们来好大个么会要说' }, usual: 0.25 },
  { name: 'big5', letters: { 'zh-tw': '的一是不了我你在有他這們來好大個麼會要說' }, usual: 0.25 },
]

const SENSE = 0.6
/** With what no text has, such as the frames of old screens. */
const BEYOND_ENGLISH = /(?![a-zµ])[\p{L}\p{M}\p{Co}\u0080-\u009F\u2500-\u259F\uFFFD]/giu

/** How much the letters of a text are those of a language that has its code; around 1 where they are. */
function senseOf(bytes: ArrayBuffer, { name, letters, usual }: Code): number {
  const written = new TextDecoder(name).decode(bytes)
  // Capitals amid a word make no sense, whole words of them do.
  const text = written.replace(/(?<!\p{L})\p{Lu}(?:\p{Lu}*(?!\p{L}))?/gu, (letter) => letter.toLowerCase())
  const found = text.match(BEYOND_ENGLISH) ?? []
  // Signs such as "£" and "°" stand where Western Europe has them.
  if (found.length === 0) return 1.1
  const shares = Object.values(letters).map((own) => found.filter((one) => own.includes(one)).length)
  // Where several make sense, more letters and fewer signs make more.
  return Math.max(...shares) / found.length / usual + found.length / 1e9
}

/** In which code a text was written before everybody agreed on one; null where its letters make sense in none. */
export function oldCodeOf(bytes: ArrayBuffer, language = ''): string | null {
  const written = new Uint8Array(bytes)
  const beyond = written.filter((byte) => byte > 0x7f).length
  const english = written.filter((byte) => (byte | 32) >= 97 && (byte | 32) <= 122).length
  const groups = beyond < english ? [LATIN, OTHERS] : [OTHERS, LATIN]
  const named = groups
    .flatMap((codes) =>
      [language, language.split('-')[0]!].map((said) =>
        codes.filter(({ letters }) => Object.hasOwn(letters, said)),
      ),
    )
    .find((codes) => codes.length > 0)
  const likely = (named ?? groups[0]!).map((code) => ({ ...code, sense: senseOf(bytes, code) }))
  const best = likely.reduce((one, other) => (other.sense > one.sense ? other : one))
  return named || best.sense >= SENSE ? best.name : null
}
