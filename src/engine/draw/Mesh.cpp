#include "engine/draw/Mesh.h"

#include <charconv>
#include <sstream>

namespace {

// Points on one side of a box with edges rounded by quarter circles: the place on the side from -1
// to 1, how far the surface has turned away from it, and the share of the picture.
struct Step {
  float flat, turned;
};

std::vector<Step> stepsAcross(float radius) {
  if (radius <= 0) return {{-1, 0}, {1, 0}};
  // Half of each rounded edge belongs to this side, the other half to its neighbour.
  return {{-1, -1}, {-1, -0.5f}, {-1, 0}, {1, 0}, {1, 0.5f}, {1, 1}};
}

// Model files count from 1, and back from the end with negative numbers. Below 0: there is none.
int indexIn(std::string_view text, size_t count) {
  int index = 0;
  std::from_chars(text.data(), text.data() + text.size(), index);
  if (index < 0) index += int(count) + 1;
  return index >= 1 && size_t(index) <= count ? index - 1 : -1;
}

}  // namespace

void Mesh::group(std::string name) {
  _groups.push_back({std::move(name), uint32_t(_vertices.size()), 0});
}

void Mesh::face(const Vector (&places)[4], const Vector (&normals)[4],
                const Vector (&pictures)[4]) {
  for (int i = 0; i < 4; i++) {
    Vector p = places[i];
    if (_vertices.empty()) _low = _high = p;
    _low = {std::min(_low.x, p.x), std::min(_low.y, p.y), std::min(_low.z, p.z)};
    _high = {std::max(_high.x, p.x), std::max(_high.y, p.y), std::max(_high.z, p.z)};
    _vertices.push_back({p.x, p.y, p.z, pictures[i].x, pictures[i].y, 0, 0, 255, 255, 255, 255});
    _normals.push_back(normals[i]);
  }
  _groups.back().count += 4;
}

std::shared_ptr<const Mesh> Mesh::finished() {
  std::erase_if(_groups, [](const Group& group) { return !group.count; });
  return _vertices.empty() ? nullptr : std::make_shared<const Mesh>(std::move(*this));
}

std::shared_ptr<const Mesh> Mesh::Quad(float width, float height) {
  Mesh mesh;
  mesh._closed = false;
  mesh.group("");
  float x = width / 2, y = height / 2;
  Vector near{0, 0, -1};
  mesh.face({{-x, -y}, {-x, y}, {x, y}, {x, -y}}, {near, near, near, near},
            {{0, 1}, {0, 0}, {1, 0}, {1, 1}});
  return mesh.finished();
}

std::shared_ptr<const Mesh> Mesh::Box(Vector size) { return RoundedBox(size, 0); }

std::shared_ptr<const Mesh> Mesh::RoundedBox(Vector size, float radius) {
  Mesh mesh;
  mesh.group("");
  radius = std::clamp(radius, 0.f, std::min({size.x, size.y, size.z}) / 2);
  Vector inner = size / 2 - Vector{radius, radius, radius};
  std::vector<Step> steps = stepsAcross(radius);
  // Each side by its outward direction and the directions to the right and up when it is looked at.
  const Vector sides[][3] = {
      {{0, 0, -1}, {1, 0, 0}, {0, 1, 0}},  {{0, 0, 1}, {-1, 0, 0}, {0, 1, 0}},
      {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
      {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},   {{0, -1, 0}, {1, 0, 0}, {0, 0, -1}}};
  for (auto& [out, right, up] : sides) {
    float width = std::abs(dot(size, right)), height = std::abs(dot(size, up));
    auto corner = [&](Step x, Step y, Vector& place, Vector& normal, Vector& picture) {
      // The tangent of an eighth turn is 1, so that neighbouring sides meet in the same points.
      const float eighth = 0.78539816f;
      normal = (out + right * std::tan(x.turned * eighth) + up * std::tan(y.turned * eighth))
                   .normalised();
      place = inner * (out + right * x.flat + up * y.flat) + normal * radius;
      picture = {0.5f + dot(place, right) / width, 0.5f - dot(place, up) / height};
    };
    for (size_t x = 0; x + 1 < steps.size(); x++)
      for (size_t y = 0; y + 1 < steps.size(); y++) {
        Vector places[4], normals[4], pictures[4];
        for (int i = 0; i < 4; i++)
          corner(steps[x + (i > 1)], steps[y + (i % 3 ? 1 : 0)], places[i], normals[i],
                 pictures[i]);
        mesh.face(places, normals, pictures);
      }
  }
  return mesh.finished();
}

std::shared_ptr<const Mesh> Mesh::Model(std::string_view obj) {
  // Model files are right-handed, so z is turned round.
  Mesh mesh;
  mesh.group("");
  std::vector<Vector> places, normals, pictures;
  std::istringstream lines{std::string(obj)};
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string kind;
    Vector v;
    words >> kind;
    if (kind == "v" && words >> v.x >> v.y >> v.z) places.push_back({v.x, v.y, -v.z});
    if (kind == "vn" && words >> v.x >> v.y >> v.z) normals.push_back({v.x, v.y, -v.z});
    if (kind == "vt" && words >> v.x >> v.y) pictures.push_back({v.x, 1 - v.y});
    if (kind == "usemtl") {
      std::string name;
      words >> name;
      mesh.group(name);
    }
    if (kind != "f") continue;

    struct Corner {
      Vector place, normal, picture;
    };
    std::vector<Corner> corners;
    bool smooth = true, sound = true;
    for (std::string word; words >> word;) {
      std::string_view rest = word;
      auto next = [&] {
        std::string_view part = rest.substr(0, rest.find('/'));
        rest.remove_prefix(std::min(rest.size(), part.size() + 1));
        return part;
      };
      int place = indexIn(next(), places.size()), picture = indexIn(next(), pictures.size());
      int normal = indexIn(next(), normals.size());
      if (place < 0) {
        sound = false;
        break;
      }
      smooth &= normal >= 0;
      corners.push_back({places[place], normal < 0 ? Vector{} : normals[normal],
                         picture < 0 ? Vector{} : pictures[picture]});
    }
    if (!sound || corners.size() < 3) continue;
    if (!smooth) {
      Vector flat = cross(corners[2].place - corners[0].place, corners[1].place - corners[0].place)
                        .normalised();
      for (Corner& corner : corners) corner.normal = flat;
    }
    for (size_t i = 1; i + 1 < corners.size(); i += 2) {
      // Turning z round has turned the order of the corners as well.
      const Corner &a = corners[0], &b = corners[std::min(i + 2, corners.size() - 1)];
      const Corner &c = corners[i + 1], &d = corners[i];
      mesh.face({a.place, b.place, c.place, d.place}, {a.normal, b.normal, c.normal, d.normal},
                {a.picture, b.picture, c.picture, d.picture});
    }
  }
  return mesh.finished();
}
