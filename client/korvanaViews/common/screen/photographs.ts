/**
 * The photos of things, and the icons that they replace. Whole addresses, since the build searches the code for them to
 * list the pictures that clients' devices store.
 */
const photographs = {
  '/img/objects/bag.webp': 'bag-shopping cart-shopping',
  '/img/objects/bowl.webp': 'utensils bowl-food book-open',
  '/img/objects/bubbles.webp': 'comments',
  '/img/objects/calendar.webp': 'calendar-day calendar-days calendar-xmark',
  '/img/objects/camera.webp': 'camera',
  '/img/objects/card.webp': 'credit-card',
  '/img/objects/carton.webp': 'inbox',
  '/img/objects/clapper.webp': 'video circle-play video-slash',
  '/img/objects/clipboard.webp': 'list-check clipboard-list',
  '/img/objects/cone.webp': 'circle-exclamation',
  '/img/objects/folder.webp': 'folder-open file-import file-lines',
  '/img/objects/magnifier.webp': 'magnifying-glass compass',
  '/img/objects/padlock.webp': 'lock',
  '/img/objects/receipt.webp': 'receipt ticket',
  '/img/objects/stopwatch.webp': 'clock-rotate-left person-running heart-pulse',
  '/img/objects/weights.webp': 'dumbbell',
}

export const photographOf = (icon: string): string | undefined =>
  Object.entries(photographs).find(([, icons]) => icons.split(' ').includes(icon))?.[0]
