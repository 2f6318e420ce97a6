#version 300 es
// Photographs a room of soft shapes: sunlight through a window, and what the room itself throws back once.
precision highp float;

uniform vec2 size;
uniform vec3 eye;
uniform vec3 aim;
uniform float zoom;
uniform int shots;
uniform int things;
uniform int heads;

uniform vec3 sunWay;
uniform vec3 sunColour;
uniform vec3 sky;
uniform vec3 wallColour;
uniform vec3 floorColour;
uniform float boards;
uniform vec4 panes;
// Which way the wall faces, how far behind the middle it stands, and from where on the floor bends up to it.
uniform vec3 front;
uniform float behind;
uniform float bend;

// What is there: each thing has one colour, a ball around it, and parts that melt into each other.
uniform vec4 around[THINGS];
uniform vec4 looks[THINGS];
uniform ivec3 spans[THINGS];
uniform vec4 parts[2 * PARTS];

uniform vec3 skulls[HEADS];
uniform mat3 turns[HEADS];
uniform vec3 skins[HEADS];
uniform vec3 hairs[HEADS];
uniform vec3 brows[HEADS];
uniform int cuts[HEADS];

// What light falls on each point, what is painted there, and which way it faces; a second look smooths the first.
layout(location = 0) out vec4 lights;
layout(location = 1) out vec4 paints;
layout(location = 2) out vec4 faces;

const int ROUND = 0, BOX = 1, DISC = 2, BOARD = 3;
const int TAIL = 1, BOB = 2, SHORT = 4, BEARD = 8, GLASSES = 16, CURLS = 32, STUBBLE = 64, CALM = 128, LONG = 256,
  FRINGE = 512, SAD = 1024;
const float NOTHING = -1., GROUND = -2., WALL = -3.;
const int SKIN = 0, HAIR = 1, FRAME = 2;

uint seed;
float chance() {
  seed = seed * 747796405u + 2891336453u;
  uint word = ((seed >> ((seed >> 28u) + 4u)) ^ seed) * 277803737u;
  return float((word >> 22u) ^ word) / 4294967295.;
}

// Neighbouring points share all ways out among themselves: what one lacks, the next one has, and light is even.
int drawn = 0;
vec3 ballPoint() {
  ivec2 here = ivec2(gl_FragCoord.xy);
  vec2 own = fract(vec2(3 * here.x + here.y, here.x - 2 * here.y) / 8. + float(drawn++) * vec2(.7549, .5698));
  float up = 2. * own.x - 1., turn = 6.2832 * own.y;
  return vec3(sqrt(1. - up * up) * vec2(cos(turn), sin(turn)), up);
}

float melt(float a, float b, float reach) {
  float near = max(reach - abs(a - b), 0.) / max(reach, .001);
  return min(a, b) - near * near * reach * .25;
}

float roundAt(vec3 p, int index) {
  vec4 a = parts[2 * index], b = parts[2 * index + 1];
  vec3 way = b.xyz - a.xyz, from = p - a.xyz;
  float held = clamp(dot(from, way) / max(dot(way, way), .0001), 0., 1.);
  return length(from - way * held) - mix(a.w, b.w, held);
}

float edgedAt(vec3 p, int index, int kind) {
  vec4 a = parts[2 * index], b = parts[2 * index + 1];
  vec3 way = b.xyz - a.xyz, from = p - a.xyz;
  float along = dot(from, way) / max(dot(way, way), .0001);
  float tall = length(way), ends = abs(along - .5) * tall - .5 * tall, edge = kind == DISC ? .25 * min(a.w, tall) : a.w;
  vec3 out3 = abs(from) - b.xyz + edge;
  if (kind == DISC) out3 = vec3(length(from - way * along) - a.w, ends, -1e3) + edge;
  if (kind == BOARD) {
    out3 = vec3(ends, abs(from.x * way.y - from.y * way.x) / tall, abs(from.z) - a.w);
    edge = b.w;
  }
  return length(max(out3, 0.)) + min(max(out3.x, max(out3.y, out3.z)), 0.) - edge;
}

// Where there is no graphics card, whatever stands outside of a loop is computed for everybody: so what is round, what
// has edges, and heads, which take longest, have loops of their own.

float thingAt(vec3 p, ivec3 span) {
  float near = 1e3;
  int edged = span.z == ROUND ? span.y : span.x;
  for (int part = span.x; part < edged; part++) {
    // What goes on where the last part ended would swell there
    bool goesOn = part > span.x && parts[2 * part] == parts[2 * part - 1];
    near = melt(near, roundAt(p, part), goesOn ? 0. : min(2., .4 * parts[2 * part].w));
  }
  for (int part = edged; part < span.y; part++) near = melt(near, edgedAt(p, part, span.z), .1);
  return near;
}

float egg(vec3 p, vec3 half3) {
  float near = length(p / half3);
  return near * (near - 1.) / length(p / (half3 * half3));
}

// Ahead, up and right of the middle of a head, in centimetres.
vec2 headAt(vec3 p, int index) {
  int cut = cuts[index];
  vec3 beside = vec3(p.xy, abs(p.z));
  vec3 skull = vec3(11.2, 13., 10.6) - vec3(0., 0., .07 * max(-p.y, 0.));
  float skin = egg(p, skull);
  skin = melt(skin, length((beside - vec3(-.6, -1.4, 10.6)) / vec3(.9, 1.2, .7)) * .8 - 2., .6);
  skin = melt(skin, length(p - vec3(11.4, -2.4, 0.)) - 1.35, 1.4);

  float hair = 1e3;
  bool isShort = (cut & SHORT) != 0;
  float part = (cut & FRINGE) != 0 ? 4.2 : isShort ? 7.2 : 6.8 + .35 * p.z;
  float lock = sin(1.9 * p.z + 2. * sin(.45 * p.z));
  vec2 open = vec2(p.z * .98, p.y + 6. - .5 * lock);
  float face = max(length(open / vec2(9.3, part + 6.)) * 9. - 9., -p.x - (isShort ? 4. : 1.));
  if ((cut & CURLS) != 0) {
    vec3 wave = sin(p * 1.15);
    hair = egg(p - vec3(-1.5, 2.5, 0.), vec3(14.5, 15., 14.8)) * .8 + .9 * wave.x * wave.y * wave.z;
  } else {
    vec3 crown = p - vec3(-6., 11., 1.5);
    hair = egg(p - vec3(-.7, 1.1, 0.), vec3(12.3, 14., 11.9)) + .16 * sin(13. * atan(crown.z, crown.x)) * min(1., .12 * length(crown.xz));
  }
  if ((cut & (BOB | LONG)) != 0) {
    float fall = (cut & LONG) != 0 ? 9. : 4.;
    hair = melt(hair, egg(p - vec3(-3.4, -fall, 0.), vec3(10.2, 13. + .4 * fall, 13.2)), 3.);
  }
  hair = max(hair, -face);
  float nape = isShort ? -6. + .9 * max(p.x + 3., 0.) : (cut & (BOB | LONG)) != 0 ? -30. : -9. + .5 * max(p.x, 0.);
  hair = max(hair, (nape - p.y) * .8);
  if ((cut & TAIL) != 0) {
    hair = melt(hair, length(p - vec3(-13.6, 4.5, 0.)) - 3.2, 1.);
    vec3 from = p - vec3(-15.4, 3.5, 0.), way = vec3(-3.4, -17., 0.);
    float along = clamp(dot(from, way) / dot(way, way), 0., 1.);
    hair = melt(hair, length(from - way * along) - 3.7 * (1. - .75 * along * along), 1.5);
  }
  if ((cut & BEARD) != 0) {
    float cheek = -5.8 + .05 * p.z * p.z - p.y;
    float mouth = length(vec2(p.z * .5, p.y + 7.5)) - 1.8;
    hair = min(hair, max(max(egg(p - vec3(.2, -.6, 0.), skull * 1.06), -cheek), max(-mouth, -p.x - 1.) ));
  }
  vec2 found = skin < hair ? vec2(skin, SKIN) : vec2(hair, HAIR);
  if ((cut & GLASSES) != 0) {
    vec3 eye3 = beside - vec3(11. - .06 * beside.z * beside.z, -.2, 4.3);
    float rim = length(vec2(length(eye3.yz) - 3.5, eye3.x * .8)) - .38;
    if (rim < found.x) found = vec2(rim, FRAME);
  }
  return found;
}

// What a ray passes closely, and between which lengths: nothing else is measured along it.
int passed[THINGS];
int passes;
vec2 within;

// Between which lengths a ray is within a ball.
vec2 through(vec4 ball, vec3 from, vec3 way) {
  vec3 to = ball.xyz - from;
  float along = dot(to, way), reach = ball.w * ball.w - dot(to, to) + along * along;
  return reach < 0. ? vec2(1e4, -1e4) : along + vec2(-1., 1.) * sqrt(reach);
}

void gather(vec3 from, vec3 way, float limit) {
  passes = 0;
  within = vec2(limit, 0.);
  for (int thing = 0; thing < things; thing++) {
    vec2 own = through(around[thing], from, way);
    if (own.y < 0. || own.x > limit) continue;
    within = vec2(min(within.x, own.x), max(within.y, own.y));
    passed[passes++] = thing;
  }
  within = clamp(within, 0., limit);
}

// How far away the nearest thing is, and which.
vec2 nearest(vec3 p) {
  vec2 found = vec2(1e3, NOTHING);
  for (int pass = 0; pass < passes; pass++) {
    int thing = passed[pass];
    float near = length(p - around[thing].xyz) - around[thing].w;
    if (near > found.x) continue;
    if (near > 3.) { found = vec2(near, NOTHING); continue; }
    float own = thingAt(p, spans[thing]);
    if (own < found.x) found = vec2(own, float(thing));
  }
  return found;
}

// Follows a ray to the first thing or head before its end, and says how far that is.
float follow(vec3 from, vec3 way, float end, int steps, inout float whose) {
  gather(from, way, end);
  float far = within.x, last = within.y;
  for (int step1 = 0; step1 < steps && far < last; step1++) {
    vec2 found = nearest(from + way * far);
    if (found.x < .03 + .0002 * far) {
      whose = found.y;
      end = last = far;
    }
    far += found.x * .94;
  }
  for (int head = 0; head < heads; head++) {
    vec2 own = through(vec4(skulls[head], 26.), from, way);
    far = max(own.x, 0.);
    last = min(own.y, end);
    if (far < last) passes++;
    for (int step1 = 0; step1 < steps && far < last; step1++) {
      vec2 found = headAt((from + way * far - skulls[head]) * turns[head], head);
      if (found.x < .03 + .0002 * far) {
        whose = 1000. + 10. * float(head) + found.y;
        end = last = far;
      }
      far += found.x * .94;
    }
  }
  return end;
}

vec3 sideOf(int corner) {
  return vec3(((corner + 3) >> 1) & 1, (corner >> 1) & 1, corner & 1) * 2. - 1.;
}

// What a ray meets, where, and which way that faces.
bool meets(vec3 from, vec3 way, float limit, out vec3 p, out vec3 normal, out float whose) {
  float down = -way.y, back = -dot(way, front);
  float ground = down > 0. ? from.y / down : 1e4, wall = back > 0. ? (dot(from, front) + behind) / back : 1e4;
  whose = min(ground, wall) > limit ? NOTHING : ground < wall ? GROUND : WALL;
  p = from + way * follow(from, way, min(limit, min(ground, wall)), 90, whose);
  float rising = .5 * smoothstep(bend, 0., whose == GROUND ? dot(p, front) + behind : p.y);
  normal = mix(vec3(0., 1., 0.), front, whose == GROUND ? rising : 1. - rising);
  if (whose >= 0.) normal = vec3(0.);
  ivec3 span = whose >= 0. && whose < 1000. ? spans[int(whose)] : ivec3(0);
  int head = max(0, int(whose - 1000.) / 10);
  for (int corner = whose < 0. || whose >= 1000. ? 4 : 0; corner < 4; corner++) {
    normal += sideOf(corner) * thingAt(p + .06 * sideOf(corner), span);
  }
  for (int corner = whose < 1000. ? 4 : 0; corner < 4; corner++) {
    normal += sideOf(corner) * headAt((p + .06 * sideOf(corner) - skulls[head]) * turns[head], head).x;
  }
  normal = normalize(normal);
  return whose != NOTHING;
}

bool isFree(vec3 from, vec3 way, float limit) {
  float whose = NOTHING;
  follow(from, way, limit, 50, whose);
  return whose == NOTHING;
}

float stroke(vec2 p, vec2 middle, float half1, float bend, float width) {
  vec2 from = p - middle;
  float y = from.y - bend * (1. - from.x * from.x / (half1 * half1));
  return max(abs(from.x) - half1, abs(y) - width);
}

vec3 faceAt(vec3 p, int head) {
  vec3 skin = skins[head];
  int cut = cuts[head];
  if (p.x < 2.) return skin;
  vec2 spot = vec2(abs(p.z), p.y);
  vec3 paint = mix(skin, vec3(.86, .28, .22), .3 * smoothstep(3.4, .6, length(spot - vec2(6.4, -4.4))));
  if ((cut & STUBBLE) != 0)
    paint = mix(paint, hairs[head], .32 * smoothstep(-3.6, -5.6, p.y - .055 * p.z * p.z));
  float eye1 = length((spot - vec2(4.2, .1)) / vec2(1.25, 1.65)) - 1.;
  paint = mix(paint, vec3(.022, .016, .014), smoothstep(.12, -.12, eye1));
  paint = mix(paint, vec3(1.), smoothstep(.5, .3, length(vec2(p.z, p.y) - vec2(sign(p.z) * 4.2 - .45, .75))));
  float sad = (cut & SAD) != 0 ? 1. : 0.;
  vec2 brow = spot + vec2(0., sad * (.42 * (spot.x - 4.3) - .3));
  paint = mix(paint, brows[head], smoothstep(.1, -.1, stroke(brow, vec2(4.3, 3.3), 2.3, .8 - .6 * sad, .42)));
  if ((cut & (CALM | SAD)) != 0) {
    float lips = stroke(spot, vec2(0., -7. - sad), 2.6, -.5 + 1.7 * sad, .26 + .06 * sad);
    return mix(paint, vec3(.42, .12, .09), smoothstep(.1, -.1, lips));
  }
  vec2 lip = vec2(p.z, p.y + 6.5);
  float smile = max(lip.y - .07 * lip.x * lip.x, .24 * lip.x * lip.x - 2.3 - lip.y);
  paint = mix(paint, vec3(.36, .09, .07), smoothstep(.34, .2, smile));
  return mix(paint, vec3(.9, .87, .82), smoothstep(.1, -.1, smile));
}

vec3 paintAt(vec3 p, float whose) {
  vec3 paint = whose == GROUND ? floorColour : wallColour;
  if (whose == GROUND && boards > 0.) {
    float plank = floor(p.z / boards);
    float seam = min(abs(fract(p.z / boards) - .5), .49);
    float joint = abs(fract((p.x + 67. * plank) / 110.) - .5) * 110.;
    float tone = fract(sin(plank * 12.9 + floor((p.x + 67. * plank) / 110. + .5) * 78.2) * 43758.5);
    paint *= (.88 + .2 * tone) * (seam > .475 || joint < .35 ? .72 : 1.);
  }
  if (whose == WALL && boards > 0. && p.y < 9.) paint = vec3(.86, .83, .78);
  if (whose >= 0. && whose < 1000.) paint = looks[int(whose)].rgb;
  if (whose >= 1000.) {
    int head = int(whose - 1000.) / 10, piece = int(whose) % 10;
    if (piece == HAIR) paint = hairs[head];
    else if (piece == FRAME) paint = vec3(.03, .035, .045);
    else paint = faceAt((p - skulls[head]) * turns[head], head);
  }
  return paint;
}

// The sun comes through panes, whose bars throw soft shadows.
float windowAt(vec3 p) {
  vec3 aside = normalize(cross(sunWay, vec3(0., 1., 0.))), above = cross(aside, sunWay);
  vec2 at = (vec2(dot(p, aside), dot(p, above)) - panes.xy) / panes.zw;
  vec2 edge = smoothstep(1.03, .97, abs(at));
  vec2 bar = smoothstep(.012, .05, abs(abs(at) - vec2(.36, .4)));
  return edge.x * edge.y * bar.x * bar.y;
}

vec3 sunAt(vec3 p, vec3 normal) {
  vec3 way = normalize(sunWay + .045 * ballPoint());
  float facing = dot(normal, way);
  float open = facing > 0. ? windowAt(p) : 0.;
  vec3 light = vec3(0.);
  if (open > .01 && isFree(p + normal * .15, way, 300.)) light = sunColour * facing * open;
  return light;
}

vec3 skyAt(vec3 way) {
  return sky * (.72 + .4 * way.y + .3 * dot(way, front));
}

// What the last look met, whether anything else was near it, and which way it faces.
float met;
bool isAlone;
vec3 metFacing;

void look(vec3 from, vec3 way) {
  vec3 p, normal;
  float whose;
  if (!meets(from, way, 4000., p, normal, whose)) return;
  met = whose;
  metFacing = normal;
  isAlone = passes == 0;
  vec3 light = sunAt(p, normal), thrown = normalize(normal + ballPoint() * .999), next, facing;
  float other;
  if (meets(p + normal * .15, thrown, 200., next, facing, other)) {
    light += paintAt(next, other) * min(sunAt(next, facing) + .5 * skyAt(facing), 1.6);
  } else light += skyAt(thrown);

  // Cloth and skin are lit at their rims, by what is behind them
  if (whose >= 0.) light += .3 * pow(1. - max(dot(normal, -way), 0.), 3.) * skyAt(reflect(way, normal));
  vec3 paint = paintAt(p, whose);
  lights += vec4(paint * light, 1.);
  paints += vec4(paint, whose >= 0. ? 1. : 0.);
  faces += vec4(normal, length(p - from));
}

void main() {
  seed = uint(gl_FragCoord.x) * 1973u + uint(gl_FragCoord.y) * 9277u + 26699u;
  vec3 ahead = normalize(aim - eye), right = normalize(cross(ahead, vec3(0., 1., 0.))), up = cross(right, ahead);
  lights = paints = faces = vec4(0.);
  int taken = 0;
  bool isPlain = false;
  while (taken < shots && !isPlain) {
    vec2 within2 = taken == 0 ? vec2(.2, .3) : taken == 1 ? vec2(.8, .7) : vec2(chance(), chance());
    vec2 at = (gl_FragCoord.xy + within2 - .5 - .5 * size) / size.y;
    float before = taken == 0 ? NOTHING : met;
    vec3 facing = metFacing;
    look(eye, normalize(ahead + (at.x * right + at.y * up) / zoom));
    taken++;
    // One look is enough where nothing is near, and two within a surface that has nothing painted on it
    isPlain = boards == 0. && (isAlone || (met == before && met < 1000. && dot(facing, metFacing) > .9));
  }
  lights.rgb /= max(paints.rgb, .001);
  paints /= float(taken);
  faces /= float(taken);
}
