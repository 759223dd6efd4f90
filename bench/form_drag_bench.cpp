// How fast a full form follows the mouse: one step is a mouse move with all elements selected, painted.

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QMouseEvent>
#include <cstdlib>

#include "formeditor/checkbox.h"
#include "formeditor/edit_text.h"
#include "formeditor/lk_forms_view.h"
#include "formeditor/shapes.h"
#include "formeditor/static_text.h"

namespace lark {
namespace {

template <typename Class>
void Add(CLKFormsDoc& form, int count) {
  for (int i = 0; i < count; ++i) {
    // Five elements to a row: number 7 stands in column 2 of row 1, at 20 + 2 * 150 = 320 and 20 +
    // 48 = 68. A hundred of them end at 760 by 972, within the view of 900 by 1100, so all get
    // painted.
    const int place = static_cast<int>(form.GetObjects().size());
    form.AddObject(std::make_unique<Class>(form, QRect(20 + place % 5 * 150, 20 + place / 5 * 48, 140, 40)));
  }
}

void Send(QWidget& page, QEvent::Type type, const QPoint& point) {
  // A move is caused by no button but has the left one held; a release is the other way round.
  const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
  const Qt::MouseButton held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
  QMouseEvent event(type, point, page.mapToGlobal(point), button, held, Qt::NoModifier);
  QApplication::sendEvent(&page, &event);
}

void DragAHundredElements(benchmark::State& state) {
  // QApplication keeps a reference to the count and the pointers to the arguments. All are static
  // because the library may call this function several times, while only one application may
  // exist.
  static int count = 1;
  static char name[] = "bench";
  static char* arguments[] = {name, nullptr};
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  static QApplication application(count, arguments);

  CLKFormsDoc form;
  Add<CStaticText>(form, 25);
  Add<CEditText>(form, 25);
  Add<CCheckbox>(form, 25);
  Add<CRoundRectangleShape>(form, 13);
  Add<CEllipseShape>(form, 12);
  CLKFormsView view(form);
  view.resize(900, 1100);
  view.show();
  view.DoCommand(Command::kSelectAll);
  // Gets the first showing and painting done before the clock starts.
  QApplication::processEvents();

  // On the last ellipse, which takes no clicks for itself.
  const QPoint start = form.GetObjects().back()->GetBounds().center() + QPoint(16, 16);
  Send(*view.widget(), QEvent::MouseButtonPress, start);
  int step = 0;
  for (auto _ : state) {
    // Runs from 1 to 39 and back to 0, so each move differs from the one before and the drag stays
    // within 39 points.
    step = (step + 1) % 40;
    Send(*view.widget(), QEvent::MouseMove, start + QPoint(step, step));
    // Repaints are only queued by the move; running the events here counts them in the step.
    QApplication::processEvents();
  }
  Send(*view.widget(), QEvent::MouseButtonRelease, start);
  if (form.GetObjects().size() != 100) state.SkipWithError("the form isn't full");
}
BENCHMARK(DragAHundredElements)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace lark
