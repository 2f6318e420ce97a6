import { _ } from '@/imports/scripts/modules/translate'

/** A fixed text, or one that follows the language. */
export type Label = string | (() => string)
export type Badge = [text: string, look: string]
export type Entry = [label: Label, route: string, badge?: Badge]

export interface Group {
  id: string
  /** The English name, for the tooltip and for the heading of the floating list. */
  name: string
  icon: string
  label?: Label
  badge?: Badge
  entries: Entry[]
  /** True if the group is never marked as the one with the current route. */
  unmarked?: boolean
}

type Item = { heading: string } | { entry: Entry; icon: string } | Group

const nav = (key: string) => () => _(`sidebar.nav.${key}`)

export const sampleMenu: Item[] = [
  { heading: 'Main Navigation' },
  {
    id: 'dashboard',
    name: 'Dashboard',
    icon: 'icon-speedometer',
    label: nav('DASHBOARD'),
    badge: ['3', 'badge-info'],
    entries: [
      ['Dashboard v1', 'dashboardv1'],
      ['Dashboard v2', 'dashboardv2'],
      ['Dashboard v3', 'dashboardv3'],
    ],
  },
  { entry: [nav('WIDGETS'), 'widgets', ['30', 'badge-success']], icon: 'icon-grid' },
  {
    id: 'layout',
    name: 'Layouts',
    icon: 'icon-layers',
    unmarked: true,
    entries: [
      ['Horizontal', 'dashboardh'],
    ],
  },
  { heading: 'Components' },
  {
    id: 'elements',
    name: 'Elements',
    icon: 'icon-chemistry',
    label: nav('element.ELEMENTS'),
    entries: [
      [nav('element.BUTTON'), 'buttons'],
      [nav('element.NOTIFICATION'), 'notifications'],
      ['Alertbox', 'alertbox'],
      ['Carousel', 'carousel'],
      [nav('element.SPINNER'), 'spinners'],
      [nav('element.DROPDOWN'), 'dropdown-animations'],
      ['Nestable', 'nestable'],
      ['Sortable', 'sortable'],
      [nav('element.CARDS'), 'cards'],
      [nav('element.PORTLET'), 'portlets'],
      [nav('element.GRID'), 'grid'],
      [nav('element.GRID_MASONRY'), 'grid-masonry'],
      [nav('element.TYPO'), 'typo'],
      [nav('element.FONT_ICON'), 'icons-font', ['+400', 'badge-success']],
      [nav('element.WEATHER_ICON'), 'icons-weather', ['+100', 'badge-success']],
      [nav('element.COLOR'), 'colors'],
    ],
  },
  {
    id: 'forms',
    name: 'Forms',
    icon: 'icon-note',
    label: nav('form.FORM'),
    entries: [
      [nav('form.STANDARD'), 'form-standard'],
      [nav('form.EXTENDED'), 'form-extended'],
      [nav('form.VALIDATION'), 'form-validation'],
      ['Upload', 'form-upload'],
      ['Wizard', 'form-wizard'],
      ['Inplace', 'form-inplace'],
      ['Cropper', 'form-imagecrop'],
    ],
  },
  {
    id: 'charts',
    name: 'Charts',
    icon: 'icon-graph',
    label: nav('chart.CHART'),
    entries: [
      [nav('chart.FLOT'), 'chart-flot'],
      [nav('chart.RADIAL'), 'chart-radial'],
      ['Lines', 'chart-lines'],
      ['Bars', 'chart-bars'],
      ['Pies', 'chart-pies'],
      ['Areas', 'chart-areas'],
    ],
  },
  {
    id: 'tables',
    name: 'Tables',
    icon: 'icon-grid',
    label: nav('table.TABLE'),
    entries: [
      [nav('table.STANDARD'), 'table-standard'],
      [nav('table.EXTENDED'), 'table-extended'],
      [nav('table.DATATABLE'), 'table-datatable'],
      ['DataGrid', 'table-datagrid'],
    ],
  },
  {
    id: 'maps',
    name: 'Maps',
    icon: 'icon-map',
    label: nav('map.MAP'),
    entries: [
      [nav('map.GOOGLE'), 'maps-google'],
      [nav('map.VECTOR'), 'maps-vector'],
    ],
  },
  { heading: 'More' },
  {
    id: 'pages',
    name: 'Pages',
    icon: 'icon-doc',
    label: nav('pages.PAGES'),
    entries: [
      [nav('pages.LOGIN'), 'login'],
      [nav('pages.REGISTER'), 'register'],
      [nav('pages.RECOVER'), 'recover'],
      [nav('pages.LOCK'), 'lock'],
      [nav('pages.STARTER'), 'blank'],
      ['404', 'notfound'],
      ['500', 'internalerror'],
      ['Maintenance', 'maintenance'],
    ],
  },
  {
    id: 'extras',
    name: 'Extras',
    icon: 'icon-cup',
    label: nav('extra.EXTRA'),
    entries: [
      ['Contacts', 'contacts'],
      ['Contact details', 'contact-details'],
      ['Projects', 'projects'],
      ['Project details', 'project-details'],
      ['Team viewer', 'team-viewer'],
      ['Social board', 'social-board'],
      ['Vote links', 'vote-links'],
      ['Bugtracker', 'bug-tracker'],
      ['Faq', 'faq'],
      ['Help center', 'help-center'],
      ['Followers', 'followers'],
      ['Settings', 'settings'],
      ['Plans', 'plans'],
      ['File manager', 'file-manager'],
      [nav('extra.MAILBOX'), 'mailbox'],
      [nav('extra.TIMELINE'), 'timeline'],
      [nav('extra.CALENDAR'), 'calendar'],
      [nav('extra.INVOICE'), 'invoice'],
      [nav('extra.SEARCH'), 'search'],
      [nav('extra.TODO'), 'todo'],
      [nav('extra.PROFILE'), 'profile'],
    ],
  },
  {
    id: 'blog',
    name: 'Blog',
    icon: 'icon-notebook',
    entries: [
      ['List', 'blog-list'],
      ['Post', 'blog-post'],
      ['Articles', 'blog-articles'],
      ['Article View', 'blog-article-view'],
    ],
  },
  {
    id: 'ecommerce',
    name: 'eCommerce',
    icon: 'icon-basket-loaded',
    entries: [
      ['Orders', 'ecommerce-orders', ['10', 'badge-info']],
      ['Order View', 'ecommerce-order-view'],
      ['Products', 'ecommerce-products'],
      ['Product View', 'ecommerce-product-view'],
      ['Checkout', 'ecommerce-checkout'],
    ],
  },
  {
    id: 'forum',
    name: 'Forum',
    icon: 'icon-speech',
    entries: [
      ['Categories', 'forum-categories'],
      ['Topics', 'forum-topics'],
      ['Discussion', 'forum-discussion'],
    ],
  },
]
