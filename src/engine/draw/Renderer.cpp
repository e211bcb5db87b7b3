#include "engine/draw/Renderer.h"

#include <stdexcept>

#include "engine/draw/Gl.h"
#include "engine/draw/Texture.h"
#include "engine/text/GlyphAtlas.h"

namespace {

constexpr int Slots = 8;
constexpr uint8_t NoSlot = 255;
constexpr float farAway = 1e6f;             // beyond every screen, in pixels
constexpr uint32_t CornersPerCall = 65536;  // what 16-bit indices reach

struct Vertex {
  float x, y, z, u, v, maskU, maskV;
  uint8_t r, g, b, a;
  uint8_t slot, mask, distances, unused;
};

// How things are drawn; a change begins a new call.
struct State {
  int camera = 0;
  bool cropped = false;
  Renderer::Crop crop;
  bool tested = false, writes = false;  // against depth, and into it
  bool clears = false;                  // forgets the depth of what was drawn before
  bool oneSided = false;

  bool operator==(const State&) const = default;
};

// What goes to the graphics card at once.
struct Call {
  State state;
  uint32_t first = 0, count = 0;
  int slots = 0;
  GLuint textures[Slots] = {};
  bool masked = false;
};

const char* VertexSource = R"(
layout(location = 0) in vec3 place;
layout(location = 1) in vec4 at;
layout(location = 2) in vec4 tint;
layout(location = 3) in uvec4 parts;
uniform mat4 camera;
out vec4 uv;
out vec4 colour;
flat out ivec3 kind;
void main() {
  uv = at;
  colour = vec4(tint.rgb * tint.a, tint.a);
  kind = ivec3(parts.xyz);
  gl_Position = camera * vec4(place, 1);
}
)";

const char* FragmentSource = R"(
in vec4 uv;
in vec4 colour;
flat in ivec3 kind;
out vec4 result;
uniform vec4 edges;  // of the crop: where its top ends and how steeply, the same of its bottom
uniform vec4 sides;  // the same of its right side and its left
void main() {
  vec4 found = kind.x < SLOTS ? pick(kind.x, uv.xy) : vec4(1);
  if (kind.z > 0) {
    // Pixels of the glyph page per pixel on screen; rows are not bent by slanted letters.
    float step = max(length(vec2(dFdx(uv.y), dFdy(uv.y))) * PAGE, 0.0001);
    float inside = (found.r * 255.0 - 128.0) / 128.0 * REACH + uv.z;
    found = vec4(clamp(inside / step + 0.5, 0.0, 1.0));
  }
#ifdef MASKED
  if (kind.y < SLOTS) found *= pick(kind.y, uv.zw).a;
#endif
  vec4 ends = vec4(edges.xz, sides.xz), steepness = vec4(edges.yw, sides.yw);
  vec4 shown = clamp((ends - gl_FragCoord.yyxx) * steepness, 0.0, 1.0);
  result = colour * found * shown.x * shown.y * shown.z * shown.w;
}
)";

// How a shader reads one of several textures. By index is fast everywhere, but only allowed where
// neighbouring pixels never differ; that holds for Mesa's software renderer, which would compute
// every branch of the other way.
std::string pick(bool indexed) {
  std::string text = "uniform sampler2D textures[SLOTS];\nvec4 pick(int slot, vec2 at) {\n";
  if (indexed) return text + "  return texture(textures[slot], at);\n}\n";
  for (int i = 0; i < Slots - 1; i++)
    text += "  if (slot == " + std::to_string(i) + ") return texture(textures[" +
            std::to_string(i) + "], at);\n";
  return text + "  return texture(textures[SLOTS - 1], at);\n}\n";
}

GLuint compile(GLenum kind, const std::string& source) {
  GLuint shader = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  GLint done = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
  if (done) return shader;
  char log[1000] = "";
  glGetShaderInfoLog(shader, sizeof log, nullptr, log);
  throw std::runtime_error("Shader: " + std::string(log));
}

struct Program {
  GLuint name = 0;
  GLint camera = 0, edges = 0, sides = 0;

  void make(bool masked) {
    auto says = [](GLenum name) {
      return std::string_view(reinterpret_cast<const char*>(glGetString(name)));
    };
    const bool indexed = says(GL_RENDERER).starts_with("llvmpipe") &&
                         says(GL_VERSION).find("3.2") != std::string_view::npos;
    std::string head = indexed ? "#version 320 es\n" : "#version 300 es\n";
    head += "precision highp float;\nprecision highp int;\n#define SLOTS " + std::to_string(Slots) +
            "\n#define PAGE " + std::to_string(GlyphAtlas::PageSize) + ".0\n#define REACH " +
            std::to_string(GlyphAtlas::Reach) + ".0\n";
    if (masked) head += "#define MASKED\n";
    name = glCreateProgram();
    for (GLuint shader : {compile(GL_VERTEX_SHADER, head + VertexSource),
                          compile(GL_FRAGMENT_SHADER, head + pick(indexed) + FragmentSource)}) {
      glAttachShader(name, shader);
      glDeleteShader(shader);
    }
    glLinkProgram(name);
    glUseProgram(name);
    camera = glGetUniformLocation(name, "camera");
    edges = glGetUniformLocation(name, "edges");
    sides = glGetUniformLocation(name, "sides");
    const GLint units[Slots] = {0, 1, 2, 3, 4, 5, 6, 7};
    glUniform1iv(glGetUniformLocation(name, "textures"), Slots, units);
  }
};

// Of 256, so that a full share changes nothing.
int share(float f) { return int(std::clamp(f, 0.f, 1.f) * 256 + 0.5f); }

// The light comes from the viewer's upper left; a face turned to the viewer keeps its colour.
float brightness(Vector normal) {
  const Vector light{-0.35f, 0.55f, -0.76f};
  return std::min(1.15f, 0.5f + 0.66f * std::max(0.f, dot(normal, light)));
}

}  // namespace

struct Renderer::Data {
  Program plain, masked;
  GLuint array = 0, corners = 0, order = 0;
  int width = 0, height = 0, drawn = 0;
  std::unique_ptr<Vertex[]> vertices;  // of the whole frame
  uint32_t count = 0, room = 0;
  std::vector<Matrix> cameras;
  std::vector<Call> calls;
  State state;

  // Room for corners that are drawn in this state with these textures, whose places in
  // the call are given back.
  Vertex* more(uint32_t added, const State& wanted, GLuint texture, GLuint mask, uint8_t& slot,
               uint8_t& maskSlot) {
    if (calls.empty() || !(calls.back().state == wanted) ||
        calls.back().count + added > CornersPerCall || !place(texture, slot) ||
        !place(mask, maskSlot)) {
      calls.push_back({wanted, count});
      place(texture, slot);
      place(mask, maskSlot);
    }
    calls.back().masked |= mask != 0;
    calls.back().count += added;
    if (count + added > room) {
      room = std::max(count + added, room * 2);
      auto larger = std::make_unique_for_overwrite<Vertex[]>(room);
      std::copy_n(vertices.get(), count, larger.get());
      vertices = std::move(larger);
    }
    count += added;
    return &vertices[count - added];
  }

  // Which of the call's textures it is; false when it has no room for another one.
  bool place(GLuint texture, uint8_t& slot) {
    Call& call = calls.back();
    slot = NoSlot;
    if (!texture) return true;
    const auto end = call.textures + call.slots, known = std::find(call.textures, end, texture);
    if (known == end && call.slots == Slots) return false;
    if (known == end) call.textures[call.slots++] = texture;
    slot = uint8_t(known - call.textures);
    return true;
  }

  bool visible(const Geometry& geometry, const Matrix& place) const;
  void send(const Call& call);
};

// Lists keep most of their rows outside their crop, so these are left out
// before their corners are computed.
bool Renderer::Data::visible(const Geometry& geometry, const Matrix& place) const {
  const Matrix& camera = cameras[size_t(state.camera)];
  bool perspective = camera.m[3] || camera.m[7] || camera.m[11];
  if (perspective || !geometry.flat()) return true;
  Rect screen = state.cropped ? state.crop.area : Rect{0, 0, float(width), float(height)};
  Rect r = geometry.bounds();
  Vector low{farAway, farAway}, high = -low;
  for (Vector corner : {Vector{r.x, r.y}, {r.x, r.top()}, {r.right(), r.y}, {r.right(), r.top()}}) {
    const Vector p = camera.point(place.point(corner));
    const float x = (p.x + 1) / 2 * float(width), y = (p.y + 1) / 2 * float(height);
    low = {std::min(low.x, x), std::min(low.y, y)};
    high = {std::max(high.x, x), std::max(high.y, y)};
  }
  return low.x <= screen.right() && high.x >= screen.x && low.y <= screen.top() &&
         high.y >= screen.y;
}

Renderer::Renderer() : _data(std::make_unique<Data>()) {
  Data& d = *_data;
  d.plain.make(false);
  d.masked.make(true);
  glGenVertexArrays(1, &d.array);
  glBindVertexArray(d.array);
  glGenBuffers(1, &d.corners);
  glGenBuffers(1, &d.order);
  std::vector<uint16_t> order;
  order.reserve(CornersPerCall / 4 * 6);
  for (uint32_t i = 0; i < CornersPerCall; i += 4)
    for (uint32_t corner : {0, 1, 2, 0, 2, 3}) order.push_back(uint16_t(i + corner));
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, d.order);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(order.size() * 2), order.data(), GL_STATIC_DRAW);
}

Renderer::~Renderer() {
  glDeleteProgram(_data->plain.name);
  glDeleteProgram(_data->masked.name);
  glDeleteBuffers(1, &_data->corners);
  glDeleteBuffers(1, &_data->order);
  glDeleteVertexArrays(1, &_data->array);
}

void Renderer::begin(int width, int height, Colour background) {
  Data& d = *_data;
  d.width = width;
  d.height = height;
  d.count = 0;
  d.calls.clear();
  d.cameras = {Matrix::Orthographic(0, float(width), 0, float(height), -1, 1)};
  d.state = {};
  glViewport(0, 0, width, height);
  glDisable(GL_SCISSOR_TEST);
  glDepthMask(true);
  glClearColor(background.r, background.g, background.b, background.a);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void Renderer::camera(const Matrix& toClip) {
  _data->state.camera = int(_data->cameras.size());
  _data->cameras.push_back(toClip);
}

void Renderer::crop(const Crop& crop) {
  _data->state.cropped = true;
  _data->state.crop = crop;
}

Renderer::Crop Renderer::Crop::within(const Crop& outer) const {
  auto either = [](const Edge& own, const Edge& outers) { return own.length > 0 ? own : outers; };
  return {area.intersection(outer.area), either(top, outer.top), either(bottom, outer.bottom),
          either(left, outer.left), either(right, outer.right)};
}

void Renderer::uncrop() { _data->state.cropped = false; }

void Renderer::depth(Depth depth) { _data->state.tested = depth == Depth::Within; }

void Renderer::draw(const Geometry& geometry, const Matrix& place, Colour tint) {
  Data& d = *_data;
  if (tint.a <= 0 || geometry.empty() || !d.visible(geometry, place)) return;
  const int r = share(tint.r), g = share(tint.g), b = share(tint.b), a = share(tint.a);
  const float* m = place.m;
  for (const Geometry::Part& part : geometry.parts()) {
    const GLuint texture = part.texture ? part.texture->handle() : 0;
    const GLuint mask = part.mask ? part.mask->handle() : 0;
    if ((part.texture && !texture) || (part.mask && !mask)) continue;  // still being read
    // From pixels to the shares that shaders count in. Distances have numbers of their own there.
    const float u = texture ? 1.f / float(part.texture->width()) : 0;
    const float v = texture ? 1.f / float(part.texture->height()) : 0;
    const float maskU = mask ? 1.f / float(part.mask->width()) : 1;
    const float maskV = mask ? 1.f / float(part.mask->height()) : 1;
    uint8_t distances = part.kind == Geometry::Kind::Distances;
    for (uint32_t done = 0; done < part.count;) {
      uint32_t count = std::min(part.count - done, CornersPerCall);
      uint8_t slot, maskSlot;
      Vertex* to = d.more(count, d.state, texture, mask, slot, maskSlot);
      const Geometry::Vertex* from = &geometry.vertices()[part.first + done];
      for (const Geometry::Vertex* end = from + count; from < end; from++, to++) {
        to->x = m[0] * from->x + m[4] * from->y + m[8] * from->z + m[12];
        to->y = m[1] * from->x + m[5] * from->y + m[9] * from->z + m[13];
        to->z = m[2] * from->x + m[6] * from->y + m[10] * from->z + m[14];
        to->u = from->u * u;
        to->v = from->v * v;
        to->maskU = from->maskU * maskU;
        to->maskV = from->maskV * maskV;
        to->r = uint8_t(from->r * r >> 8);
        to->g = uint8_t(from->g * g >> 8);
        to->b = uint8_t(from->b * b >> 8);
        to->a = uint8_t(from->a * a >> 8);
        to->slot = slot;
        to->mask = maskSlot;
        to->distances = distances;
      }
      done += count;
    }
  }
}

void Renderer::draw(const Mesh& mesh, const Matrix& place, const std::vector<Material>& materials,
                    float alpha) {
  Data& d = *_data;
  if (alpha <= 0) return;
  State state = d.state;
  state.clears = !state.tested;
  state.tested = true;
  auto isSolid = [](const Material& material) { return material.colour.a >= 1; };
  const bool solid = alpha >= 1 && std::ranges::all_of(materials, isSolid);
  state.writes = solid || state.clears;
  state.oneSided = mesh._closed;
  for (size_t i = 0; i < mesh._groups.size(); i++) {
    const Mesh::Group& group = mesh._groups[i];
    const Material material =
        materials.empty() ? Material{} : materials[std::min(i, materials.size() - 1)];
    GLuint texture = material.texture ? material.texture->handle() : 0;
    if (material.texture && !texture) continue;
    Colour c = material.colour;
    for (uint32_t done = 0; done < group.count;) {
      uint32_t count = std::min(group.count - done, CornersPerCall);
      uint8_t slot, maskSlot;
      Vertex* to = d.more(count, state, texture, 0, slot, maskSlot);
      state.clears = false;
      for (uint32_t at = group.first + done, end = at + count; at < end; at++, to++) {
        const Geometry::Vertex& from = mesh._vertices[at];
        const Vector p = place.point({from.x, from.y, from.z});
        const bool isLit = material.shading == Material::Lit;
        const float light = isLit ? brightness(place.direction(mesh._normals[at]).normalised()) : 1;
        const uint8_t r = toByte(c.r * light), g = toByte(c.g * light), b = toByte(c.b * light);
        *to = {p.x,  p.y,    p.z, from.u, from.v, 0, 0, r, g, b, toByte(c.a * alpha),
               slot, NoSlot, 0,   0};
      }
      done += count;
    }
  }
}

void Renderer::Data::send(const Call& call) {
  const State& s = call.state;
  if (s.clears) {
    glDepthMask(true);
    glClear(GL_DEPTH_BUFFER_BIT);
  }
  auto turn = [](GLenum what, bool on) {
    if (on)
      glEnable(what);
    else
      glDisable(what);
  };
  turn(GL_DEPTH_TEST, s.tested);
  glDepthMask(s.writes);
  turn(GL_SCISSOR_TEST, s.cropped);
  if (s.cropped) {
    const Rect& area = s.crop.area;
    const int x = int(std::lround(area.x)), right = int(std::lround(area.right()));
    const int y = int(std::lround(area.y)), top = int(std::lround(area.top()));
    glScissor(x, y, std::max(0, right - x), std::max(0, top - y));
  }
  for (int i = 0; i < call.slots; i++) {
    glActiveTexture(GLenum(GL_TEXTURE0 + i));
    glBindTexture(GL_TEXTURE_2D, call.textures[i]);
  }
  const Program& program = call.masked ? masked : plain;
  glUseProgram(program.name);
  glUniformMatrix4fv(program.camera, 1, false, cameras[size_t(s.camera)].m);
  const Crop crop = s.cropped ? s.crop : Crop();
  auto soften = [](GLint uniform, const Crop::Edge& high, const Crop::Edge& low) {
    glUniform4f(uniform, high.length > 0 ? high.at : farAway, high.length > 0 ? 1 / high.length : 1,
                low.length > 0 ? low.at : -farAway, low.length > 0 ? -1 / low.length : -1);
  };
  soften(program.edges, crop.top, crop.bottom);
  soften(program.sides, crop.right, crop.left);

  auto attribute = [&](GLuint index, int size, GLenum type, size_t offset) {
    auto at = reinterpret_cast<const void*>(call.first * sizeof(Vertex) + offset);
    if (type == GL_BYTE)
      return glVertexAttribIPointer(index, size, GL_UNSIGNED_BYTE, sizeof(Vertex), at);
    glVertexAttribPointer(index, size, type, type == GL_UNSIGNED_BYTE, sizeof(Vertex), at);
  };
  attribute(0, 3, GL_FLOAT, offsetof(Vertex, x));
  attribute(1, 4, GL_FLOAT, offsetof(Vertex, u));
  attribute(2, 4, GL_UNSIGNED_BYTE, offsetof(Vertex, r));
  attribute(3, 4, GL_BYTE, offsetof(Vertex, slot));
  glDrawElements(GL_TRIANGLES, int(call.count / 4 * 6), GL_UNSIGNED_SHORT, nullptr);
}

void Renderer::end() {
  Data& d = *_data;
  glBindVertexArray(d.array);
  glBindBuffer(GL_ARRAY_BUFFER, d.corners);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(d.count * sizeof(Vertex)), d.vertices.get(),
               GL_STREAM_DRAW);
  for (GLuint i = 0; i < 4; i++) glEnableVertexAttribArray(i);
  glDepthFunc(GL_LEQUAL);  // pictures may lie on the face of a body
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  for (const Call& call : d.calls) d.send(call);
  d.drawn = int(d.calls.size());
  glActiveTexture(GL_TEXTURE0);
}

int Renderer::calls() const { return _data->drawn; }
