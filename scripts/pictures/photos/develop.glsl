#version 300 es
// Takes the grain out of the light, within each surface, and puts it onto what is painted there.
precision highp float;

uniform sampler2D lights;
uniform sampler2D paints;
uniform sampler2D faces;
uniform bool isCutOut;
// Light is evened out along one axis, then along the other, and developed at last.
uniform ivec2 axis;
uniform bool isLast;

out vec4 colour;

// As film does: what is bright gets pale only slowly.
vec3 developed(vec3 light) {
  float bright = max(light.r, max(light.g, light.b));
  float held = bright < .6 ? bright : .6 + .4 * (1. - exp(-(bright - .6) / .4));
  return pow(mix(light * held / max(bright, .001), vec3(held), .25 * smoothstep(.7, 2.5, bright)), vec3(1. / 2.2));
}

void main() {
  ivec2 here = ivec2(gl_FragCoord.xy), last = textureSize(lights, 0) - 1;
  vec4 face = texelFetch(faces, here, 0);
  vec3 sum = vec3(0.);
  float all = 0.;
  for (int step1 = -REACH; step1 <= REACH; step1++) {
    ivec2 there = clamp(here + step1 * axis, ivec2(0), last);
    vec4 other = texelFetch(faces, there, 0);
    vec3 turned = other.xyz - face.xyz;
    float share = exp(-float(step1 * step1) / float(REACH * REACH) * 2. - 24. * dot(turned, turned) -
      .12 * abs(other.w - face.w));
    sum += share * texelFetch(lights, there, 0).rgb;
    all += share;
  }
  vec4 paint = texelFetch(paints, here, 0);
  if (!isLast) colour = vec4(sum / all, 1.);
  else colour = vec4(developed(sum / all * paint.rgb), 1.) * (isCutOut ? paint.a : 1.);
}
