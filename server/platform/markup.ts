class Markup {
  constructor(readonly markup: string) {}
}

/** Builds HTML. All values are escaped, except for those that `html` has built itself. */
export function html(parts: TemplateStringsArray, ...values: (string | Markup | Markup[] | undefined)[]): Markup {
  const markup = (value: string | Markup | Markup[] = '') =>
    typeof value === 'string'
      ? value.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
      : [value].flat().map((each) => each.markup).join('\n')
  return new Markup(parts.reduce((whole, part, index) => whole + markup(values[index - 1]) + part))
}
