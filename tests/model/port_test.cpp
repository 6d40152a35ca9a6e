// Ports compute only what changed, and outlive what they read.
#include "scene/node.h"
#include "scene/port.h"
#include "scene/scene.h"

#include <gtest/gtest.h>

#include <array>
#include <optional>

namespace
{

struct Step : Settings {
    explicit Step(int size) : size(size) {}
    bool differs(const Settings& held) const override { return size != static_cast<const Step&>(held).size; }
    std::unique_ptr<Settings> clone() const override { return std::make_unique<Step>(*this); }
    int size;
};

// Its data is a number: the step of its settings, plus the numbers that it reads.
class SumPort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &m_sum; }
    std::optional<int> number()
    {
        const int* sum = static_cast<int*>(get());
        return sum ? std::optional(*sum) : std::nullopt;
    }

    InputPort first{this}, second{this};
    int inputs = 0; // how many of the two it reads
    int computations = 0;

protected:
    bool compute(Settings* settings) override
    {
        computations++;
        m_sum = settings ? static_cast<Step*>(settings)->size : 0;
        InputPort* const all[] = {&first, &second};
        for (int i = 0; i < inputs; i++) {
            const int* number = all[i]->pull<int>();
            if (!number)
                return false;
            m_sum += *number;
        }
        return true;
    }

private:
    int m_sum = 0;
};

struct Counter : Group {
    Counter(SceneX* scene, const char* name, int inputs = 0) : Group(scene, name)
    {
        port.inputs = inputs;
        port.setSettings(Step(1));
    }
    SumPort port{"Sum", this};
};

}

TEST(Port, ComputesOnlyWhatChanged)
{
    SceneX scene;
    Counter &source = *new Counter(&scene, "source"), &other = *new Counter(&scene, "other");
    Counter &middle = *new Counter(&scene, "middle", 1), &last = *new Counter(&scene, "last", 1);
    middle.port.first.link(source.ref(), "Sum");
    last.port.first.link(middle.ref(), "Sum");
    last.port.second.link(other.ref(), "Sum"); // never read
    EXPECT_EQ(last.port.number(), 3);

    const auto computations = [&] {
        return std::array{source.port.computations, other.port.computations, middle.port.computations,
                          last.port.computations};
    };
    using Counts = std::array<int, 4>;
    EXPECT_EQ(computations(), (Counts{1, 0, 1, 1}));
    last.port.number();
    source.port.setSettings(Step(1));          // no difference
    last.port.first.link(middle.ref(), "Sum"); // the same link
    other.port.setSettings(Step(7));           // not read
    EXPECT_EQ(last.port.number(), 3);
    EXPECT_EQ(computations(), (Counts{1, 0, 1, 1}));

    source.port.setSettings(Step(5));
    EXPECT_EQ(last.port.number(), 7);
    EXPECT_EQ(computations(), (Counts{2, 0, 2, 2}));
    middle.port.touch(); // its data were changed by hand
    EXPECT_EQ(last.port.number(), 7);
    EXPECT_EQ(computations(), (Counts{2, 0, 2, 3}));
    middle.port.first.setSettings(Step(2)); // asks its source for something else
    EXPECT_EQ(last.port.number(), 4);
    EXPECT_EQ(computations(), (Counts{3, 0, 3, 4}));
}

TEST(Port, FollowsALostSource)
{
    SceneX scene;
    auto* source = new Counter(&scene, "source");
    Counter &middle = *new Counter(&scene, "middle", 1), &last = *new Counter(&scene, "last", 1);
    middle.port.first.link(source->ref(), "Sum");
    last.port.first.link(middle.ref(), "Sum");
    EXPECT_EQ(last.port.number(), 3);

    const int stamp = last.port.changeStamp();
    delete source;
    EXPECT_EQ(last.port.number(), std::nullopt);
    EXPECT_EQ(last.port.changeStamp(), stamp);
    middle.port.first.link(scene.reference("source"), "Sum"); // still nobody there
    EXPECT_EQ(last.port.number(), std::nullopt);

    source = new Counter(&scene, "source");
    source->port.setSettings(Step(10));
    middle.port.first.link(scene.reference("source"), "Sum");
    EXPECT_EQ(last.port.number(), 12);
    middle.port.first.link(source->ref(), "no such port");
    EXPECT_EQ(last.port.number(), 12);
    delete &last; // a reader may go first, too
    source->port.invalidate();
    EXPECT_EQ(middle.port.number(), 11);
}
