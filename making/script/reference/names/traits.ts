/** What tells people apart at a glance, and the words that speak of it. */
export const LOOK_TRAITS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  sex: {
    female: 'woman, girl, lady, female, queen',
    male: 'man, boy, gentleman, male, king',
  },
  age: {
    child: 'child, boy, girl, kid',
    young:
      'young, teen, teens, youth, thirteen, fourteen, fifteen, sixteen, seventeen, eighteen, nineteen, twenty, ' +
      'twenties, 20s, thirty, thirties, 30s',
    middle: 'middle-aged, forty, forties, fifty, fifties, 40s, 50s',
    old:
      'old, elderly, grey-haired, gray-haired, white-haired, sixty, sixties, seventy, seventies, eighty, eighties, ' +
      'ninety, nineties, 60s, 70s, 80s, 90s, wrinkled',
  },
  build: {
    thin: 'thin, slim, wiry, lean, gaunt, slender, skinny',
    heavy: 'heavy, stout, fat, portly, plump, broad, burly, bulky, large',
    muscular: 'muscular, athletic, strong, brawny',
    short: 'short, small, tiny',
    tall: 'tall, towering',
  },
  hair: {
    bald: 'bald, shaved head, shaven',
    blond: 'blond, blonde, golden hair, fair hair',
    red: 'red hair, ginger, auburn, redhead',
    grey: 'grey hair, gray hair, white hair, silver hair',
    black: 'black hair, jet-black',
    brown: 'brown hair, chestnut',
    dark: 'dark hair',
    long: 'long hair, braid, ponytail',
    curly: 'curly, curls',
  },
  face: {
    beard: 'beard, bearded',
    moustache: 'moustache, mustache',
    glasses: 'glasses, spectacles, monocle',
    scar: 'scar, scarred',
    eyepatch: 'eyepatch, eye patch',
    cleanshaven: 'clean-shaven, clean shaven',
  },
  colour: {
    red: 'red, crimson, scarlet, burgundy',
    blue: 'blue, navy, azure',
    green: 'green, emerald',
    gold: 'gold, golden, yellow',
    white: 'white, ivory, cream',
    black: 'black',
    purple: 'purple, violet',
    brown: 'brown, leather',
    grey: 'grey, gray, silver',
  },
  item: {
    crown: 'crown, tiara',
    staff: 'staff, cane',
    sword: 'sword, blade',
    hat: 'hat, hood, helmet',
    cloak: 'cloak, cape',
    scroll: 'scroll, book',
    jewel: 'necklace, amulet, jewel, chain',
  },
}
