import 'chartjs-adapter-dayjs-4'
import '@/imports/startup/client/helpers/template/date-time'
import {
  Chart, type ChartData, type ChartOptions, Filler, LinearScale, LineController, LineElement, PointElement, TimeScale,
  Tooltip,
} from 'chart.js'
import type { ChartColours } from './colours'
import { withUnit } from './figures'
import type { Point } from './series'

/** The look of line charts. Importing this file loads the chart library. */

Chart.register(LineController, LineElement, PointElement, LinearScale, TimeScale, Filler, Tooltip)

const page = getComputedStyle(document.body)
Chart.defaults.font.family = page.fontFamily
Chart.defaults.color = page.getPropertyValue('--muted')

const day = 24 * 3_600_000

/** Returns the fill of the area under the line, which fades towards the axis. */
function faded({ ctx, chartArea }: Chart, fill: string): CanvasGradient | string {
  // The chart does not know its size yet.
  if (!chartArea) return fill
  const gradient = ctx.createLinearGradient(0, chartArea.top, 0, chartArea.bottom)
  gradient.addColorStop(0, fill)
  gradient.addColorStop(1, fill.replace(/[\d.]+\)$/, '0)'))
  return gradient
}

export function dataOf(points: Point[], { line, fill }: ChartColours): ChartData<'line', Point[]> {
  // Many dots would hide the line. The latest value has the largest dot.
  const others = points.length > 40 ? 0 : 3.5
  const pointRadius = points.map((_, index) => (index === points.length - 1 ? 6 : others))
  return {
    datasets: [{
      data: points, fill: 'start', cubicInterpolationMode: 'monotone', borderWidth: 2.5, clip: 8,
      borderColor: line, backgroundColor: ({ chart }) => faded(chart, fill),
      pointRadius, pointHoverRadius: 7, pointBorderWidth: 1.5, pointBorderColor: '#fff', pointBackgroundColor: line,
    }],
  }
}

export function optionsOf(points: Point[], unit: string): ChartOptions<'line'> {
  const [first, last] = [points[0]?.x ?? Date.now(), points.at(-1)?.x ?? Date.now()]
  // An axis of a single day would have no width.
  const margin = last - first < day / 2 ? day : 0
  const isLong = last - first > 300 * day

  return {
    // Formats only the numbers of the axis, with a decimal point as in the tables. dayjs formats the dates.
    locale: 'en',
    animation: false,
    maintainAspectRatio: false,
    layout: { padding: { top: 6, right: 8 } },
    // Touching near a dot is enough.
    interaction: { mode: 'nearest', axis: 'x', intersect: false },
    scales: {
      x: {
        type: 'time',
        min: first - margin,
        max: last + margin,
        time: {
          minUnit: isLong ? 'month' : 'day',
          tooltipFormat: 'DD MMM YYYY',
          displayFormats: { day: 'D MMM', week: 'D MMM', month: 'MMM YYYY', year: 'YYYY' },
        },
        grid: { display: false },
        ticks: { maxRotation: 0, autoSkipPadding: 20, maxTicksLimit: 8 },
      },
      y: {
        grace: '10%',
        border: { display: false },
        grid: { color: page.getPropertyValue('--line') },
        ticks: { maxTicksLimit: 6, format: { useGrouping: false } },
      },
    },
    plugins: {
      tooltip: {
        displayColors: false,
        padding: 10,
        callbacks: { label: ({ parsed }) => withUnit(parsed.y ?? undefined, unit) },
      },
    },
  }
}
