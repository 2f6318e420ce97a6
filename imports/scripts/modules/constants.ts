/** Pixels. The width from which each kind of device begins: a page body narrower than `tablet` is a phone's. */
export const APP_MEDIAQUERY = {
  desktopLG: 1200,
  desktop: 992,
  tablet: 768,
  mobile: 480,
}
